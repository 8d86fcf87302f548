import { type ComponentType, useEffect, useState } from 'react'
import { Button } from '@renderer/components/common/Button'
import { useEventCount } from '@renderer/hooks/useEventCount'
import { WaitingCard } from './WaitingCard'

/**
 * A page that loads when somebody opens it, so that the sign-in screen stays light. One that cannot be
 * loaded takes nothing else with it: what people have begun elsewhere in the window is still there.
 */
export function lazyPage(load: () => Promise<ComponentType>): ComponentType {
  let loaded: ComponentType | null = null

  return function LazyPage() {
    const [Page, setPage] = useState(() => loaded)
    const [hasFailed, setHasFailed] = useState(false)
    const [attempt, setAttempt] = useState(0)
    const reconnections = useEventCount('online')

    useEffect(() => {
      if (loaded) return
      load().then(
        (page) => {
          loaded = page
          setPage(() => page)
        },
        (failure: unknown) => {
          console.error('Unable to load a page.', failure)
          setHasFailed(true)
        },
      )
    }, [attempt, reconnections])

    function tryAgain() {
      setHasFailed(false)
      setAttempt(attempt + 1)
    }

    if (Page) return <Page />
    return hasFailed ? <PageFailure onRetry={tryAgain} /> : <WaitingCard />
  }
}

const PageFailure = ({ onRetry }: { onRetry(): void }) => (
  <div className="page-failure" role="alert">
    <p>This page could not be loaded. Try again, or reload Loomwell if that does not help.</p>
    <Button onClick={onRetry}>Try again</Button>
  </div>
)
