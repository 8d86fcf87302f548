import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef } from 'react'
import { DOCUMENTS, type LETTERS } from '@shared/framedPages'
import { fillFrame } from './fillFrame'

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
  /** Whose `contentWindow` the page's messages come from. */
  ref?: Ref<FrameOrNone>
}

/** Otherwise a page could take the keyboard at any moment, and read what somebody writes beside it. */
const KEYBOARD_IF_GIVEN = "focus-without-user-activation 'none'"

/** What a document, an agent or an e-mail brings. It reaches the public web, and nothing nearer. */
export function FramedDocument({
  html,
  site = DOCUMENTS,
  onShown,
  ref,
  ...attributes
}: FramedDocumentProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const { sandbox } = attributes
  const tell = useEffectEvent(() => frame.current && onShown?.(frame.current))
  useImperativeHandle<FrameOrNone, FrameOrNone>(ref, () => frame.current)
  useEffect(() => {
    if (frame.current) return fillFrame(frame.current, site, html, () => tell())
  }, [html, sandbox, site])
  return <iframe ref={frame} key={sandbox} allow={KEYBOARD_IF_GIVEN} {...attributes} />
}
