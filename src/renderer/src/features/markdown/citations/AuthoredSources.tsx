import { use } from 'react'
import { formatLoomwellPathForDisplay } from '@shared/knowledge/pathRoots'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { SurfaceContext } from '../surface'
import { authoredSourceAction, wikiTarget } from './citationActions'
import { CitationElement } from './CitationElement'
import './citations.css'

/** A number in the text that leads to the source of that number. */
export function CitationMarker({ index }: { index: number }) {
  const surface = use(SurfaceContext)
  const entry = surface.authoredSources.find((each) => each.index === index)
  const action = authoredSourceAction(index, entry?.target || entry?.title || '', surface)
  return (
    <CitationElement
      action={action}
      className={action ? 'citation-link' : 'citation-link citation-link--static'}
      title={entry?.target || action?.href}
    >
      {index}
    </CitationElement>
  )
}

/** The sources that an author listed below the text. */
export function AuthoredSourceList() {
  const surface = use(SurfaceContext)
  const { authoredSources } = surface
  return (
    <Disclosure
      className="authored-source-content"
      label={`Sources ${authoredSources.length}`}
      regionName="Sources"
    >
      <ol className="authored-source-list">
        {authoredSources.map(({ index, title, target }, at) => {
          const action = authoredSourceAction(index, target, surface)
          return (
            <li key={at}>
              <CitationElement
                action={action}
                className={
                  action
                    ? 'authored-source-card'
                    : 'authored-source-card authored-source-card--static'
                }
                title={target || undefined}
              >
                <span className="source-card-header">
                  <span className="source-card-index">{index}</span>
                  <b className="authored-source-title">{title}</b>
                </span>
                {target && <span className="authored-source-target">{shownTarget(target)}</span>}
              </CitationElement>
            </li>
          )
        })}
      </ol>
    </Disclosure>
  )
}

const shownTarget = (target: string) => formatLoomwellPathForDisplay(wikiTarget(target) ?? target)
