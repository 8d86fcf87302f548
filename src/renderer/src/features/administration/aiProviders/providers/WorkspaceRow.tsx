/*
 * Renders the optional workspace ID as a controlled field: the caller holds the value, and typing
 * is locked while a save runs.
 */
import { FieldRow } from '@renderer/kit/settings/FieldRow'

interface WorkspaceRowProps {
  value: string
  isSaving: boolean
  onChange(value: string): void
}

/** The part of an Anthropic account that pays. */
export const WorkspaceRow = ({ value, isSaving, onChange }: WorkspaceRowProps) => (
  <FieldRow
    label="Workspace ID (optional)"
    help="Required if the API key is not scoped to a workspace."
    placeholder="wrkspc_…"
    maxLength={128}
    spellCheck={false}
    readOnly={isSaving}
    value={value}
    onChange={onChange}
  />
)
