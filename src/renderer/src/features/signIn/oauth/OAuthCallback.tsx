import { useEffect, useRef, useState } from 'react'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import { formatLoomwellError, type LoomwellTransport } from '@renderer/services/loomwell/transport'
import { useConnection } from '@renderer/services/session/connection'
import { useAuth } from '../useAuth'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'

/** An account or application that people allow access to on a page of its provider. */
export interface OAuthReturn {
  finishing: string
  failed: string
  /** Says that the provider's answer is incomplete. */
  incomplete: string
  /** The page that the person came from, and how it calls the outcome in its address. */
  settings: { path: string; outcome: string }
  /** Hands the answer to the deployment, which takes each only once. Resolves with what to say about it. */
  exchange(transport: LoomwellTransport, code: string, state: string): Promise<string | void>
}

/** Where a provider's page leads back to: hands over what it brings, and goes on to the settings. */
export function OAuthCallback({ flow }: { flow: OAuthReturn }) {
  const { authReady } = useAuth()
  const connection = useConnection()
  const { search } = useLocation()
  const navigate = useNavigate()
  const [hasFailed, setHasFailed] = useState(false)
  const sent = useRef<{ search: string; outcome: Promise<string | void> } | null>(null)

  useEffect(() => {
    const { path, outcome } = flow.settings
    let isShown = true

    function leave(address: string) {
      if (isShown) navigate(address, { replace: true })
    }
    const succeed = (message: string | void) =>
      leave(`${path}?${outcome}=success${message ? messageQuery(message) : ''}`)
    const fail = (message: string) => leave(`${path}?${outcome}=error${messageQuery(message)}`)

    function finish(transport: LoomwellTransport) {
      const answer = new URLSearchParams(search)
      const [error, code, state] = ['error', 'code', 'state'].map((name) => answer.get(name))
      if (error) return fail(error)
      if (!code || !state) return fail(flow.incomplete)
      if (sent.current?.search !== search) {
        sent.current = { search, outcome: flow.exchange(transport, code, state) }
      }
      sent.current.outcome.then(succeed, (failure: unknown) => {
        setHasFailed(true)
        fail(formatLoomwellError(failure))
      })
    }

    if (authReady) {
      if (connection) finish(connection.transport)
      else leave(`/?login=1&redirect=${encodeURIComponent(path)}`)
    }
    return () => {
      isShown = false
    }
  }, [authReady, connection, flow, navigate, search])

  return <WaitingCard>{hasFailed ? flow.failed : flow.finishing}</WaitingCard>
}

const messageQuery = (message: string) => `&message=${encodeURIComponent(message)}`
