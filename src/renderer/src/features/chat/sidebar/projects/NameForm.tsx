import { NameField } from '@renderer/kit/controls/NameField'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import './NameForm.css'

interface NameFormProps {
  label: string
  placeholder?: string
  /** The name so far. */
  initial?: string
  /** What people read who send it empty. */
  emptyMessage: string
  /** Nothing can be saved for the moment. */
  waiting: boolean
  /** A failure is shown in the form, which keeps the text. */
  onSubmit(name: string): Promise<void>
  onClose(): void
}

/** Names a project or a chat, in the row where the name will stand. */
export const NameForm = ({ initial, emptyMessage, onSubmit, ...field }: NameFormProps) => (
  <NameField
    {...field}
    className="name-form"
    name={initial}
    buttons={{ save: 'Save', cancel: 'Cancel' }}
    refuse={(name) => (name ? '' : emptyMessage)}
    failure={formatLoomwellError}
    onSave={onSubmit}
  />
)
