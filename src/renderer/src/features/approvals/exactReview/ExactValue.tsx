import { isRecord, type JsonRecord } from '@shared/json/records'
import { ExactText } from '@renderer/kit/controls/ExactText'
import './ExactValue.css'

const isContainer = (value: unknown) => typeof value === 'object' && value !== null

/** Any value, complete: members by name, lists in their order. */
export function ExactValue({ value }: { value: unknown }) {
  if (Array.isArray(value))
    return (
      <ol className="exact-values">
        {value.map((element, index) => (
          <li key={index}>
            <ExactValue value={element} />
          </li>
        ))}
      </ol>
    )
  if (isRecord(value)) return <ExactRecord record={value} />
  return value === null ? 'None (null)' : <ExactText text={String(value)} />
}

export function ExactRecord({ record }: { record: JsonRecord }) {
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
            <ExactValue value={member} />
          </dd>
        </div>
      ))}
    </dl>
  )
}
