import { useEffect, useRef } from 'react'
import { isRecord } from '@shared/json/records'
import type { ImageAsset } from '@renderer/features/markdown'
import { useConnection } from '@renderer/services/session/connection'
import { documentImagesOf, type ImagePlace } from '../images/documentImages'

type Reply = (message: unknown) => void

/** Sends a frame the images of the workspace that it asks for: it has no right to read them. */
export function useFrameImages(
  place: ImagePlace,
  imageOf: (source: string, documentPath: string) => ImageAsset | undefined,
) {
  const connection = useConnection()
  const life = useRef(new AbortController())
  useEffect(() => {
    const current = (life.current = new AbortController())
    return () => current.abort()
  }, [connection])

  async function sendImage(source: string, reply: Reply) {
    const image = imageOf(source, place.documentPath)
    const { signal } = life.current
    const file =
      connection && image && (await documentImagesOf(connection).read(image, place, signal))
    if (!signal.aborted) reply({ type: 'lw:image', source, file: file || null })
  }
  return (data: unknown, reply: Reply) => {
    if (isImageRequest(data)) void sendImage(data.source, reply)
  }
}

const isImageRequest = (data: unknown): data is { source: string } =>
  isRecord(data) && data.type === 'lw:image-request' && typeof data.source === 'string'
