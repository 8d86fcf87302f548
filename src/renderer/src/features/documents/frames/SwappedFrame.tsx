import { useEffect, useMemo, useRef, useState } from 'react'
import { isRecord } from '@shared/json/records'
import { systemClock } from '@shared/time/clock'
import { FramedDocument } from '@renderer/kit/framedDocument/FramedDocument'
import { STORED_PAGE_SANDBOX } from './framedPage'
import './SwappedFrame.css'

interface SwappedFrameProps<Page extends { id: number }> {
  /** Another id loads another frame. */
  newest: Page
  title: string
  build(page: Page): string
  /** What the frame says, and a way to answer it. */
  onMessage(page: Page, data: unknown, reply: (message: unknown) => void): void
  /** The message that says that there is something to see. */
  isReady(data: unknown): boolean
  /**
   * Messages that tell what the person has done. As long as they have done nothing there, such a message is the
   * page's own idea, and waits.
   */
  isDeed?(data: unknown): boolean
}

/** A frame that has loaded and says nothing is shown after all. */
const SILENCE_MS = 3000

/** Shows a page in a frame. The one before stays until the new one can be seen, and still tells what is done in it. */
export function SwappedFrame<Page extends { id: number }>(props: SwappedFrameProps<Page>) {
  const { newest } = props
  const [shown, setShown] = useState<Page | null>(null)
  const pages = shown && shown.id !== newest.id ? [shown, newest] : [newest]
  return (
    <div className="swapped-frame">
      {pages.map((page) => (
        <Frame {...props} key={page.id} page={page} onReady={() => setShown(page)} />
      ))}
    </div>
  )
}

interface FrameProps<Page extends { id: number }> extends SwappedFrameProps<Page> {
  page: Page
  onReady(): void
}

function Frame<Page extends { id: number }>({
  page,
  title,
  build,
  onMessage,
  isReady,
  isDeed,
  onReady,
}: FrameProps<Page>) {
  const frame = useRef<HTMLIFrameElement>(null)
  // A frame is loaded once; what changes later comes as another page.
  // oxlint-disable-next-line react-hooks/exhaustive-deps
  const html = useMemo(() => build(page), [page.id])
  const cancelSilence = useRef(() => {})
  useEffect(() => () => cancelSilence.current(), [])

  function show() {
    const { current } = frame
    if (!current || current.dataset.frameLoaded) return
    current.dataset.frameLoaded = 'true'
    // Whoever used the page before with the keyboard goes on in this one.
    if (document.activeElement === current.previousElementSibling) current.focus()
    onReady()
  }
  /** The newest of each type; null once the person has used the page. */
  const deeds = useRef<Map<unknown, unknown> | null>(new Map())
  useEffect(() => {
    const hasFocus = () => document.activeElement === frame.current
    function hear(data: unknown) {
      onMessage(page, data, (message) => frame.current?.contentWindow?.postMessage(message, '*'))
      if (isReady(data)) show()
    }
    function believe() {
      const waiting = deeds.current
      deeds.current = null
      waiting?.forEach((data) => hear(data))
    }
    function receive({ source, data }: MessageEvent) {
      if (!frame.current || source !== frame.current.contentWindow) return
      if (hasFocus()) believe()
      if (isKey(data) && hasFocus()) {
        const key = new KeyboardEvent('keydown', { ...data, bubbles: true, cancelable: true })
        frame.current.dispatchEvent(key)
      }
      if (deeds.current && isDeed?.(data))
        deeds.current.set(Reflect.get(Object(data), 'type'), data)
      else hear(data)
    }
    // The page tells of a press before the focus has moved there.
    const followFocus = () => void setTimeout(() => hasFocus() && believe())
    window.addEventListener('message', receive)
    window.addEventListener('blur', followFocus)
    // Somebody brings something, and may drop it there.
    window.addEventListener('dragenter', believe)
    return () => {
      window.removeEventListener('message', receive)
      window.removeEventListener('blur', followFocus)
      window.removeEventListener('dragenter', believe)
    }
  })
  return (
    <FramedDocument
      ref={frame}
      className="stored-page"
      title={title}
      sandbox={STORED_PAGE_SANDBOX}
      html={html}
      onShown={() => (cancelSilence.current = systemClock.after(SILENCE_MS, show))}
    />
  )
}

/** Pressed in the frame, and meant for the program. */
const isKey = (data: unknown): data is KeyboardEventInit =>
  isRecord(data) && data.type === 'lw:key' && typeof data.key === 'string'
