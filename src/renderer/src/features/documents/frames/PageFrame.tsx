import { isRecord } from '@shared/json/records'
import { useRef } from 'react'
import { useSourceDownload } from '../download/useSourceDownload'
import { imageInPage, type ImagePlace } from '../images/documentImages'
import { framedPage } from './framedPage'
import { SwappedFrame } from './SwappedFrame'
import { useFrameImages } from './useFrameImages'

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
  onMessage?: (page: Page, data: unknown, reply: (message: unknown) => void) => void
  /** As in `SwappedFrame`. */
  isChange?: (data: unknown) => boolean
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
  isChange,
}: PageFrameProps<Page>) {
  const sendImage = useFrameImages(place, imageInPage)
  const save = useSourceDownload(place)
  /** Where the keyboard is in the page; the next load goes on there. */
  const focus = useRef<unknown>(null)
  return (
    <SwappedFrame
      newest={newest}
      title={title}
      build={({ html }) => framedPage(html, script)}
      isReady={isReady}
      isChange={isChange}
      onSave={({ html }) => save(html)}
      onMessage={(page, data, reply) => {
        sendImage(data, reply)
        if (isFocus(data)) focus.current = data.place
        else if (isScroll(data)) scrolls.set(place.documentPath, { x: data.x, y: data.y })
        else if (isReady(data)) {
          const scroll = scrolls.get(place.documentPath)
          if (scroll) reply({ type: 'lw:restore-scroll', ...scroll })
          if (focus.current) reply({ type: 'lw:take-focus', place: focus.current })
        }
        onMessage?.(page, data, reply)
      }}
    />
  )
}

const isReady = (data: unknown): boolean => isRecord(data) && data.type === 'lw:ready'

const isFocus = (data: unknown): data is { place: unknown } =>
  isRecord(data) && data.type === 'lw:focus'

const isScroll = (data: unknown): data is { x: number; y: number } =>
  isRecord(data) &&
  data.type === 'lw:scroll' &&
  typeof data.x === 'number' &&
  typeof data.y === 'number'
