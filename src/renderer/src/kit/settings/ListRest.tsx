import { Button } from '../controls/Button'
import { ReadFailure } from '../controls/ReadFailure'
import './rows.css'

interface ListRestProps {
  isLoading: boolean
  isAnswered: boolean
  hasItems: boolean
  /** Why the list could not be read; it stays on screen as it was. */
  error: string | null
  texts: {
    /** "Loading accounts…" */
    loading: string
    empty: string
    /** "Load more accounts". Without it the pages take turns. */
    more?: string
    retry?: string
    /** Says what is tried again, where the button alone says too little. */
    retryName?: string
  }
  hasMore?: boolean
  onLoadMore?(): void
  onRetry(): void
}

/** What follows the rows of a list: the shape of those that come, the way to more, or why there are none. */
export function ListRest(props: ListRestProps) {
  const { isLoading, isAnswered, hasItems, error, texts, onLoadMore, onRetry } = props
  /** Also without rows: those of another kind may have filled the pages so far. */
  const hasMore = props.hasMore && isAnswered && texts.more
  return (
    <>
      {error && (
        <ReadFailure
          text={error}
          retry={texts.retry}
          retryName={texts.retryName}
          onRetry={onRetry}
        />
      )}
      {isLoading && !hasItems && !hasMore && !error && <LoadingRows text={texts.loading} />}
      {isAnswered && !isLoading && !hasItems && !error && (
        <p className="settings-empty" role="status">
          {texts.empty}
        </p>
      )}
      {hasMore && (
        <Button className="settings-list-more" loading={isLoading} onClick={onLoadMore}>
          {texts.more}
        </Button>
      )}
    </>
  )
}

/** The shape of what comes. A quick answer brings no flicker. */
export const LoadingRows = ({ text }: { text: string }) => (
  <div className="loading-rows" role="status">
    <span className="visually-hidden">{text}</span>
    <i />
    <i />
    <i />
  </div>
)
