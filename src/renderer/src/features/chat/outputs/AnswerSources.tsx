/*
 * Folds the sources of an answer under a line with their count and a few icons, and lists them as
 * cards inside. Each card shows the citation number of its source, or else its place in the list
 * counted from one.
 */
import { counted } from '@shared/text/counted'
import type { MouseEvent } from 'react'
import { type CitationSource, SourceCard } from '@renderer/features/markdown'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import './outputs.css'

const SHOWN_ICONS = 3

interface AnswerSourcesProps {
  sources: readonly CitationSource[]
  onOpen: (source: CitationSource, event: MouseEvent) => void
}

/** What an answer rests on, folded to one line. */
export function AnswerSources({ sources, onOpen }: AnswerSourcesProps) {
  // Without sources there is no empty fold.
  if (sources.length === 0) return null
  // Sources without an icon are dropped before the cut: of five where the first has none, the
  // second to fourth supply the icons. One that fails to load is hidden, not replaced.
  const icons = sources.flatMap(({ favicon }) => favicon ?? []).slice(0, SHOWN_ICONS)
  return (
    <Disclosure
      className="answer-sources"
      label={
        <>
          {icons.length > 0 && (
            <span className="answer-sources-icons" aria-hidden="true">
              {icons.map((icon, index) => (
                <img
                  key={index}
                  src={icon}
                  alt=""
                  loading="lazy"
                  referrerPolicy="no-referrer"
                  onError={({ currentTarget }) => (currentTarget.hidden = true)}
                />
              ))}
            </span>
          )}
          <span>{`Sources: ${counted(sources.length, 'source')}`}</span>
        </>
      }
    >
      <div className="source-cards">
        {sources.map((source, index) => (
          <SourceCard
            key={source.id || index}
            index={source.citationIndex ?? index + 1}
            source={source}
            onOpen={onOpen}
          />
        ))}
      </div>
    </Disclosure>
  )
}
