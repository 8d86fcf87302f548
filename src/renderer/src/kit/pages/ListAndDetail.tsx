import type { ReactNode, Ref } from 'react'
import { classNames } from '../controls/classNames'
import { EmptyNote } from '../controls/EmptyNote'
import './ListAndDetail.css'
import { ListEdge } from './ListEdge'
import { ListPane } from './ListPane'
import { ListReturn } from './ListReturn'
import './PageSheet.css'

export interface ListAndDetailProps {
  /** A page has its list on the ground, beside the tools. In a section of a page both stand on one sheet. */
  layout?: 'page' | 'section'
  className?: string
  ref?: Ref<HTMLDivElement | null>
  title: string
  /** Small buttons beside the title. */
  tools?: ReactNode
  /** Stays in its place over the entries while they scroll: a filter, or what went wrong. */
  listStart?: ReactNode
  /** The entries, each a `ListItemCard`, or what is said instead of them. */
  children: ReactNode
  /** What a screen reader calls the place beside the list. */
  detailLabel: string
  /** What is chosen. Without it the place says what to do. */
  detail: ReactNode
  empty: { title: string; text: string }
  /**
   * Takes the choice back, which leads to the list in a window that has no room for both; false while nothing is
   * chosen. Without it, both are always there.
   */
  onReturn?: (() => void) | false
}

/**
 * A list and what is chosen in it, side by side. Arrow keys, Home and End move through the list; Enter chooses.
 * On a page people can drag the edge between the two.
 *
 *     <ListAndDetail
 *       title="Schedules"
 *       tools={<IconButton aria-label="New schedule" …/>}
 *       detailLabel="Schedule"
 *       detail={chosen && <ScheduleDetail key={chosen.id} schedule={chosen} />}
 *       empty={{ title: 'Select a schedule', text: 'Its instructions and runs are shown here.' }}
 *       onReturn={chosen !== null && (() => choose(null))}
 *     >
 *       {schedules.map((schedule) => (
 *         <ListItemCard key={schedule.id} selected={schedule === chosen} onSelect={…}>
 *           <b>{schedule.title}</b>
 *           <span>{schedule.cadence}</span>
 *         </ListItemCard>
 *       ))}
 *     </ListAndDetail>
 */
export function ListAndDetail(props: ListAndDetailProps) {
  const { layout = 'page', className, title, tools, listStart, children } = props
  const { detailLabel, detail, empty, onReturn } = props
  const isPage = layout === 'page'
  const Title = isPage ? 'h1' : 'h2'
  return (
    <div
      ref={props.ref}
      className={classNames(
        'list-and-detail',
        isPage ? 'page-with-sheet' : 'list-and-detail--section',
        onReturn !== undefined && 'takes-turns',
        onReturn && 'covers-list',
        className,
      )}
    >
      <ListPane className="list-pane" name={title} scroller=".list-pane-entries">
        <header>
          <Title>{title}</Title>
          {tools}
        </header>
        {listStart}
        <div className="list-pane-entries">{children}</div>
      </ListPane>
      {isPage && <ListEdge label={`Resize ${title}`} />}
      {onReturn && <ListReturn title={title} onReturn={onReturn} />}
      <section
        className={classNames('list-detail', isPage && 'page-sheet')}
        aria-label={detailLabel}
      >
        {detail || (
          <EmptyNote title={<h2>{empty.title}</h2>}>
            <p>{empty.text}</p>
          </EmptyNote>
        )}
      </section>
    </div>
  )
}
