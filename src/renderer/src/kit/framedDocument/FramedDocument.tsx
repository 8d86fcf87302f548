import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from 'react'
import { DOCUMENTS, type LETTERS } from '@shared/framedPages'
import { systemClock } from '@shared/time/clock'
import { NotShown, type NotShownProps } from '../controls/NotShown'
import { emptyFrame, fillFrame } from './fillFrame'

type FrameOrNone = HTMLIFrameElement | null

export interface FramedDocumentProps {
  title: string
  /** The whole page, with the scripts that the program adds. Another text loads the frame anew. */
  html: string
  /** What the page may do. In the program it always has an origin to itself, and messages are the only way to it. */
  sandbox: string
  /** What kind of text it is: letters run no scripts of their own, whatever the sandbox says. */
  site?: typeof DOCUMENTS | typeof LETTERS
  className?: string
  tabIndex?: number
  /** Runs each time that a page has loaded, with its images. */
  onShown?: (frame: HTMLIFrameElement) => void
  /** What the page says. */
  onMessage?: (data: unknown, frame: HTMLIFrameElement) => void
  /** The message of a page that has been laid out. One that never sends it gives way to a line that says so. */
  isLaidOut: (data: unknown) => boolean
  instead: NotShownProps
  /** Whose `contentWindow` the page's messages come from. */
  ref?: Ref<FrameOrNone>
}

/** Otherwise a page could take the keyboard at any moment, and read what somebody writes beside it. */
const KEYBOARD_IF_GIVEN = "focus-without-user-activation 'none'"

/** Longer than any page takes that people could use. On a busy machine it may still come. */
const PATIENCE_MS = 8000
/** From then on it only wears the battery. */
const END_MS = 60_000

/** What a document, an agent or an e-mail brings. It reaches the public web, and nothing nearer. */
export function FramedDocument({
  html,
  site = DOCUMENTS,
  onShown,
  onMessage,
  isLaidOut,
  instead,
  ref,
  ...attributes
}: FramedDocumentProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const { sandbox } = attributes
  const [isBusy, setIsBusy] = useState(false)
  const tell = useEffectEvent(() => frame.current && onShown?.(frame.current))
  const hear = useEffectEvent((event: MessageEvent, settle: () => void) => {
    if (!frame.current || event.source !== frame.current.contentWindow) return
    // Not before: what a page has sent that is gone by now may take long to read.
    const { data } = event
    if (isLaidOut(data)) settle()
    onMessage?.(data, frame.current)
  })
  useImperativeHandle<FrameOrNone, FrameOrNone>(ref, () => frame.current)
  useEffect(() => {
    const { current } = frame
    if (!current) return
    const settle = (isTooMuch = false) => {
      waits.forEach((cancel) => cancel())
      setIsBusy(isTooMuch)
    }
    const end = () => {
      forget()
      emptyFrame(current)
      settle(true)
    }
    const waits = [
      systemClock.after(PATIENCE_MS, () => setIsBusy(true)),
      systemClock.after(END_MS, end),
    ]
    const receive = (event: MessageEvent) => hear(event, settle)
    const forget = fillFrame(current, site, html, {
      onShown() {
        settle()
        tell()
      },
      onFlood: end,
    })
    // Behind the watch for floods: whoever looks at a message first waits for it to be read.
    window.addEventListener('message', receive)
    return () => {
      settle()
      window.removeEventListener('message', receive)
      forget()
    }
  }, [html, sandbox, site])
  return (
    <>
      <iframe
        ref={frame}
        key={sandbox}
        allow={KEYBOARD_IF_GIVEN}
        // The keyboard would never come back from a page that is busy for ever.
        inert={isBusy}
        {...attributes}
      />
      {isBusy && <NotShown {...instead} />}
    </>
  )
}
