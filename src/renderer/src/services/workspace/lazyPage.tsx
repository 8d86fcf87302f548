import {
  type ComponentType,
  type ElementType,
  Fragment,
  type PropsWithChildren,
  useEffect,
  useState,
} from 'react'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { readUntilAnswered } from '../reading/readUntilAnswered'
import { useEventCount } from '../reading/useEventCount'

export type LazyPage<Props> = ComponentType<Props> & {
  /** A page that has been loaded before it is opened shows at once. */
  preload(): Promise<void>
}

/**
 * A page that loads when somebody opens it, so that the sign-in screen stays light. One that cannot be
 * loaded takes nothing else with it: what people have begun elsewhere in the window is still there.
 * The frame is around what stands in for it.
 */
export function lazyPage<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Frame: ElementType<PropsWithChildren> = Fragment,
): LazyPage<Props> {
  let loaded: ComponentType<Props> | null = null

  async function preload() {
    loaded ??= await load()
  }

  function LazyPage(props: Props) {
    const [Page, setPage] = useState(() => loaded)
    const [hasFailed, setHasFailed] = useState(false)
    const [attempt, setAttempt] = useState(0)
    const reconnections = useEventCount('online')

    useEffect(() => {
      const leaving = new AbortController()
      async function read() {
        try {
          await preload()
        } catch (failure) {
          console.error('Unable to load a page.', failure)
          if (!leaving.signal.aborted) setHasFailed(true)
          throw failure
        }
      }
      readUntilAnswered(read, leaving.signal).then(
        () => setPage(() => loaded),
        () => {
          // Somebody has left the page, or the next attempt has begun.
        },
      )
      return () => leaving.abort()
    }, [attempt, reconnections])

    function tryAgain() {
      setHasFailed(false)
      setAttempt(attempt + 1)
    }

    if (Page) return <Page {...props} />
    return <Frame>{hasFailed ? <PageFailure onRetry={tryAgain} /> : <WaitingCard />}</Frame>
  }

  return Object.assign(LazyPage, { preload })
}

const PageFailure = ({ onRetry }: { onRetry(): void }) => (
  <div className="page-failure">
    <ReadFailure
      isAlone
      text="This page could not be loaded. Try again, or reload Loomwell if that does not help."
      onRetry={onRetry}
    />
  </div>
)
