/*
 * Renders a fixed sample of form fields, filled, with a placeholder, a hint, an error or disabled,
 * and one success message below them.
 */
import { TextArea, TextField } from '@renderer/components/common/TextField'
import { FormMessage } from '@renderer/components/common/FormMessage'
import { KitSection } from './KitSection'

export function FieldsSection() {
  // `defaultValue` leaves the typed text to the input itself, so the samples need neither state
  // nor change handlers here.
  return (
    <KitSection title="Fields">
      <div className="kit-columns">
        <TextField label="Email" fieldSize="lg" defaultValue="maria@northlight.example" />
        <TextField label="Password" fieldSize="lg" placeholder="Enter your password" />
        <TextField label="Name" hint="Shown to everyone in the space." defaultValue="Launch" />
        <TextField
          label="Loomwell URL"
          defaultValue="loomwell"
          error="Enter a valid Loomwell URL."
        />
        <TextField label="Disabled" defaultValue="Cannot be changed" disabled />
        <TextArea label="Instructions" placeholder="What the agent should know" />
      </div>
      <FormMessage tone="ok">Password updated. Sign in with your new password.</FormMessage>
    </KitSection>
  )
}
