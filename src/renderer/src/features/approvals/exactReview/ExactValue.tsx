import { isRecord, type JsonRecord } from '@shared/json/records'
import { ExactText } from '@renderer/kit/controls/ExactText'
import './ExactValue.css'

const isContainer = (value: unknown) => typeof value === 'object' && value !== null

/** What lies deeper is shown as it is written: a browser ends a page of a thousand lists within each other. */
const DEEPEST = 20

/** Any value, complete: members by name, lists in their order. */
function ExactValue({ value, depth = 0 }: { value: unknown; depth?: number }) {
  if (isContainer(value) && depth === DEEPEST) return <ExactText text={JSON.stringify(value)} />
  if (Array.isArray(value))
    return (
      <ol className="exact-values">
        {value.map((element, index) => (
          <li key={index}>
            <ExactValue value={element} depth={depth + 1} />
          </li>
        ))}
      </ol>
    )
  if (isRecord(value)) return <ExactRecord record={value} depth={depth} />
  return value === null ? 'None (null)' : <ExactText text={String(value)} />
}

export function ExactRecord({ record, depth = 0 }: { record: JsonRecord; depth?: number }) {
  const { structurally_moved: isMoved } = record
  return (
    <dl className="exact-value">
      {typeof isMoved === 'boolean' && (
        <dt>{isMoved ? 'Structurally moved target' : 'Classification-only target (not moved)'}</dt>
      )}
      {Object.entries(record).map(([name, member]) => (
        <div key={name} className={isContainer(member) ? 'exact-value-nested' : undefined}>
          <dt>{name.replaceAll('_', ' ')}</dt>
          <dd>
            <ExactValue value={member} depth={depth + 1} />
          </dd>
        </div>
      ))}
    </dl>
  )
}
