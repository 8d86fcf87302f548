import { safeMeetingLink } from '@shared/text/meetingLink'

const LINK = /https?:\/\/[^\s<>"']+/g
/** Belongs to the sentence around a link. */
const TRAILING = /(?<![.,;:!?)\]])[.,;:!?)\]]+$/

/** A text of whoever made the event. Its safe links open in the person's browser. */
export function LinkifiedText({ text }: { text: string }) {
  const parts: React.ReactNode[] = []
  let end = 0
  for (const { 0: found, index } of text.matchAll(LINK)) {
    const link = found.replace(TRAILING, '')
    const href = safeMeetingLink(link)
    if (!href) continue
    parts.push(
      text.slice(end, index),
      <a key={index} href={href} target="_blank" rel="noopener noreferrer">
        {link}
      </a>,
    )
    end = index + link.length
  }
  return [...parts, text.slice(end)]
}
