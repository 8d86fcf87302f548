import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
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
  /** Saves the page as it is stored, for whoever can't be shown it. */
  onSave(page: Page): void
  /** What the frame says, and a way to answer it. */
  onMessage(page: Page, data: unknown, reply: (message: unknown) => void): void
  /** The message that says that there is something to see. */
  isReady(data: unknown): boolean
  /**
   * Messages that tell what the person has done. As long as they have done nothing there, such a message is the
   * page's own idea, and waits.
   */
  isChange?(data: unknown): boolean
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
  isChange,
  onSave,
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
  const heldChanges = useRef<Map<unknown, unknown> | null>(new Map())
  const hasFocus = () => document.activeElement === frame.current

  function hear(data: unknown) {
    onMessage(page, data, (message) => frame.current?.contentWindow?.postMessage(message, '*'))
    if (isReady(data)) show()
  }
  function hearHeld() {
    const held = heldChanges.current
    heldChanges.current = null
    held?.forEach((data) => hear(data))
  }
  function receive(data: unknown) {
    if (hasFocus()) hearHeld()
    if (isKey(data) && hasFocus()) {
      const key = new KeyboardEvent('keydown', { ...data, bubbles: true, cancelable: true })
      frame.current?.dispatchEvent(key)
    }
    if (heldChanges.current && isChange?.(data))
      heldChanges.current.set(Reflect.get(Object(data), 'type'), data)
    else hear(data)
  }

  // The page tells of a press before the focus has moved there.
  const followFocus = useEffectEvent(() => void setTimeout(() => hasFocus() && hearHeld()))
  // Somebody brings something, and may drop it there.
  const followDrag = useEffectEvent(hearHeld)
  useEffect(() => {
    const life = new AbortController()
    const { signal } = life
    window.addEventListener('blur', () => followFocus(), { signal })
    window.addEventListener('dragenter', () => followDrag(), { signal })
    return () => life.abort()
  }, [])
  return (
    <FramedDocument
      ref={frame}
      className="stored-page"
      title={title}
      sandbox={STORED_PAGE_SANDBOX}
      html={html}
      onMessage={receive}
      isLaidOut={isReady}
      instead={{ what: 'This page', isAlone: true, onSave: () => onSave(page) }}
      onShown={() => (cancelSilence.current = systemClock.after(SILENCE_MS, show))}
    />
  )
}

/** Pressed in the frame, and meant for the program. */
const isKey = (data: unknown): data is KeyboardEventInit =>
  isRecord(data) && data.type === 'lw:key' && typeof data.key === 'string'
