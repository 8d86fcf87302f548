/*
 * Edits the question of a review step, whether an answer in words is required, and which choices
 * may go without one. The node is the only state: each edit passes a changed copy to onChange.
 * What shows depends first on whether the deployment takes written responses.
 */
import { TextArea } from '@renderer/kit/controls/TextField'
import type { ReviewNode } from '@renderer/services/loomwell/workflows/graph'
import { FormSelect } from './FormSelect'

const MODES = [
  { value: 'decision_only', label: 'Decision only (no text)' },
  { value: 'required', label: 'Require one written response' },
] as const

interface ReviewFormProps {
  node: ReviewNode
  /** Whether the deployment can ask for words; null while nobody knows. */
  takesResponses: boolean | null
  onChange(node: ReviewNode): void
}

/** What a person is asked at a step. */
export function ReviewForm({ node, takesResponses, onChange }: ReviewFormProps) {
  // The choices are told apart by their place. Ticking the second of three replaces index 1 in a
  // copy made by with, so the array in the node stays as it was.
  const { choices, question, response_mode } = node
  // A missing mode counts as decision only, like anything else but "required".
  const isWritten = response_mode === 'required'
  // Null and false must stay apart. Null shows nothing, so that the note about missing support
  // does not appear before the answer is known.
  if (takesResponses === null) return null
  if (!takesResponses) {
    return (
      <p className="workflow-form-note">
        Written responses require a Deployment with Human Response support. Existing reviews remain
        decision-only.
      </p>
    )
  }
  return (
    <>
      <TextArea
        label="Review question"
        className="auto-textarea"
        rows={2}
        maxLength={65_536}
        placeholder="What are you working on today?"
        value={question ?? ''}
        onChange={({ target }) => onChange({ ...node, question: target.value })}
      />
      <FormSelect
        label="Response"
        aria-label="Review response mode"
        options={MODES}
        value={isWritten ? 'required' : 'decision_only'}
        onChange={(mode) => onChange({ ...node, response_mode: mode })}
      />
      <p className="workflow-form-note">
        The next Agent receives the previous Agent’s final message and your answer. One response
        continues this Run without changing permissions.
      </p>
      {isWritten && choices.length > 0 && (
        <div className="form-checks">
          {choices.map((choice, place) => (
            <label key={place}>
              <input
                type="checkbox"
                checked={choice.allow_empty_response ?? false}
                onChange={({ target }) =>
                  onChange({
                    ...node,
                    choices: choices.with(place, {
                      ...choice,
                      allow_empty_response: target.checked,
                    }),
                  })
                }
              />
              Allow “{choice.label || choice.value}” without text
            </label>
          ))}
        </div>
      )}
    </>
  )
}
