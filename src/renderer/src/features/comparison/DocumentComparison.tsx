/*
 * Gives each distinct target a comparison of its own and hands it to the view. The outer component
 * waits for a connection, and the inner one creates the comparison and has it started.
 */
import { type ReactNode, useState } from 'react'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { createComparisonClient } from '@renderer/services/loomwell/comparison/comparisonClient'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { ComparisonView } from './ComparisonView'
import { type ComparisonTarget, createComparison } from './createComparison'

interface DocumentComparisonProps extends ComparisonTarget {
  /** Shown where the deployment cannot compare. */
  fallback?: ReactNode
}

/** Asks the deployment what changed between two states of a document, and shows it. */
export function DocumentComparison({ path, request, context, ...view }: DocumentComparisonProps) {
  const connection = useConnection()
  // Serialized below as the key, so a parent may pass a new but equal request object without the
  // pages being read again. Another path, request or context remounts the inner component with a
  // fresh comparison.
  const target = { path, request, context }
  if (!connection) return null
  return (
    <TargetComparison
      key={JSON.stringify(target)}
      connection={connection}
      target={target}
      {...view}
    />
  )
}

interface TargetComparisonProps extends Pick<DocumentComparisonProps, 'fallback'> {
  connection: Connection
  target: ComparisonTarget
}

function TargetComparison({ connection, target, ...view }: TargetComparisonProps) {
  // Created in the state initializer, so that rendering again keeps the pages already read.
  const [comparison] = useState(() =>
    createComparison(createComparisonClient(connection.session, connection.transport), target),
  )
  useStarted(comparison)
  return <ComparisonView comparison={comparison} {...view} />
}
