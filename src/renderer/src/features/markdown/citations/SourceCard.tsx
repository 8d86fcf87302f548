import { type MouseEvent, useState } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import type { CitationAction } from './citationActions'
import { CitationElement } from './CitationElement'
import type { CitationSource } from './citationSource'
import { citationSourceTitle } from './citationText'
import { isSafeCitationUrl } from './citationUrl'
import './citations.css'

interface SourceCardProps {
  index: number
  source: CitationSource
  /** Opens web pages and documents alike. */
  onOpen?: (source: CitationSource, event: MouseEvent) => void
}

/** One of the sources below an answer. */
export function SourceCard({ index, source, onOpen }: SourceCardProps) {
  const { url, path, content, favicon } = source
  const [hasIcon, setHasIcon] = useState(Boolean(favicon))
  const target = url || path
  const action: CitationAction = {
    href: isSafeCitationUrl(url) ? url : undefined,
    onClick:
      onOpen &&
      ((event) => {
        event.preventDefault()
        onOpen(source, event)
      }),
  }
  return (
    <CitationElement
      action={action}
      className={classNames(
        'source-card',
        !action.href && !action.onClick && 'source-card--static',
      )}
      title={target}
    >
      <span className="source-card-header">
        <span className="source-card-index">[{index}]</span>
        {hasIcon && (
          <img
            className="source-card-favicon"
            src={favicon}
            alt=""
            loading="lazy"
            referrerPolicy="no-referrer"
            onError={() => setHasIcon(false)}
          />
        )}
        <b>{citationSourceTitle(source)}</b>
      </span>
      <span className="source-card-target">{target}</span>
      {content && <em>{content}</em>}
    </CitationElement>
  )
}
