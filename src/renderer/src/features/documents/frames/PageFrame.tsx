import { useEffect, useRef } from 'react'
import { isRecord } from '@shared/json/records'
import { useConnection } from '@renderer/services/session/connection'
import { documentImagesOf, imageInPage, type ImagePlace } from '../images/documentImages'
import { framedPage } from './framedPage'
import { SwappedFrame } from './SwappedFrame'

/** One load of a page. */
export interface PageInFrame {
  readonly id: number
  readonly html: string
}

interface PageFrameProps<Page extends PageInFrame> {
  newest: Page
  title: string
  place: ImagePlace
  /** Runs in the page before anything of its own. */
  script?: string
  onMessage?: (page: Page, data: unknown) => void
}

/** Where people have scrolled to in each page, also while it is closed. */
const scrolls = new Map<string, { x: number; y: number }>()

/** An HTML document with the images of the workspace that it shows. */
export function PageFrame<Page extends PageInFrame>({
  newest,
  title,
  place,
  script,
  onMessage,
}: PageFrameProps<Page>) {
  const connection = useConnection()
  const life = useRef(new AbortController())
  useEffect(() => {
    const current = (life.current = new AbortController())
    return () => current.abort()
  }, [connection])

  async function sendImage(source: string, reply: (message: unknown) => void) {
    const image = imageInPage(source, place.documentPath)
    const { signal } = life.current
    const file =
      connection && image && (await documentImagesOf(connection).read(image, place, signal))
    if (!signal.aborted) reply({ type: 'lw:image', source, file: file || null })
  }

  return (
    <SwappedFrame
      newest={newest}
      title={title}
      build={({ html }) => framedPage(html, script)}
      isReady={isReady}
      onMessage={(page, data, reply) => {
        if (isImageRequest(data)) void sendImage(data.source, reply)
        else if (isScroll(data)) scrolls.set(place.documentPath, { x: data.x, y: data.y })
        else if (isReady(data)) {
          const scroll = scrolls.get(place.documentPath)
          if (scroll) reply({ type: 'lw:restore-scroll', ...scroll })
        }
        onMessage?.(page, data)
      }}
    />
  )
}

const isReady = (data: unknown): boolean => isRecord(data) && data.type === 'lw:ready'

const isImageRequest = (data: unknown): data is { source: string } =>
  isRecord(data) && data.type === 'lw:image-request' && typeof data.source === 'string'

const isScroll = (data: unknown): data is { x: number; y: number } =>
  isRecord(data) &&
  data.type === 'lw:scroll' &&
  typeof data.x === 'number' &&
  typeof data.y === 'number'
