/*
 * Shows text fields in their various states and two rows of boxes for codes. The text fields keep
 * their own text, while the codes live in state here, as arrays with one entry for each box.
 */
import { TextArea, TextField } from '@renderer/kit/controls/TextField'
import { useState } from 'react'
import { CodeBoxes } from '@renderer/kit/controls/CodeBoxes'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { KitSection } from './KitSection'

export function FieldsSection() {
  // `fill` is needed: `Array(8)` alone has only holes, which `map` skips.
  const [resetCode, setResetCode] = useState(Array<string>(8).fill(''))
  // Spreading the string gives four digits, and two empty entries make six boxes, so the code
  // starts out unfinished.
  const [mailCode, setMailCode] = useState([...'2748', '', ''])
  // For the reset code, upper case has to come before the filter: `ab-1` becomes `AB1`, but
  // filtering first would leave only `1`.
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
      <CodeBoxes
        label="Password reset code"
        boxLabel={(position) => `Code character ${position} of 8`}
        dashAfter={4}
        value={resetCode}
        onChange={setResetCode}
        normalize={(text) => text.toUpperCase().replace(/[^A-Z0-9]/g, '')}
      />
      <CodeBoxes
        label="Verification code"
        boxLabel={(position) => `Digit ${position} of 6`}
        inputMode="numeric"
        invalid
        value={mailCode}
        onChange={setMailCode}
        normalize={(text) => text.replace(/\D/g, '')}
      />
    </KitSection>
  )
}
