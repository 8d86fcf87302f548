/*
 * Shows what one local operation printed, behind a disclosure, and fetches it on opening rather
 * than on mounting. A single state value carries the whole course, from idle through loading to
 * either the result or unavailable, and OutputText turns that value into what is seen.
 */
import { useState } from 'react'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import {
  readLocalOperationOutput,
  type LocalOperationOutput as Output,
} from '@renderer/services/loomwell/localOperationOutput'
import { useConnection } from '@renderer/services/session/connection'
import './LocalOperationOutput.css'

type Reading = 'idle' | 'loading' | 'unavailable' | Output

/** What a command printed on a person's own computer; read when somebody asks for it. */
export function LocalOperationOutput({ operationId }: { operationId: string }) {
  const connection = useConnection()
  const [reading, setReading] = useState<Reading>('idle')

  async function read() {
    // A result that has arrived is kept, so closing and reopening asks for nothing again. After a
    // failure, reopening makes a new attempt.
    if (!connection || (reading !== 'idle' && reading !== 'unavailable')) return
    setReading('loading')
    setReading(
      await readLocalOperationOutput(connection.transport, operationId).catch(
        () => 'unavailable' as const,
      ),
    )
  }

  return (
    <Disclosure
      className="local-output"
      label={(isOpen) => (isOpen ? 'Hide output' : 'Show output')}
      onOpen={() => void read()}
    >
      <OutputText reading={reading} />
    </Disclosure>
  )
}

function OutputText({ reading }: { reading: Reading }) {
  if (reading === 'idle' || reading === 'loading') return <p role="status">Loading output…</p>
  if (reading === 'unavailable') return <p>Output is not available.</p>
  const { output, content, truncated, remainder_path } = reading
  // Only null or undefined falls through to content; an empty string in output is kept and ends as
  // "No output."
  const text = output ?? content
  return (
    <>
      {text ? <pre tabIndex={0}>{text}</pre> : <p>No output.</p>}
      {truncated && remainder_path && (
        <p>
          The rest of the output is saved on the computer that ran it: <code>{remainder_path}</code>
        </p>
      )}
    </>
  )
}
