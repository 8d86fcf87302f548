/*
 * Draws the boxes for the verification code and strips everything but digits from their text; the
 * parent holds the value, one string for each box.
 */
import { useId } from 'react'
import { CodeBoxes } from '@renderer/kit/controls/CodeBoxes'

const CODE_LENGTH = 6

/**
 * A new array on each call, so that no two forms share one. An empty string stands for an empty
 * box.
 */
export const emptyCode = () => Array<string>(CODE_LENGTH).fill('')

interface VerificationCodeProps {
  value: readonly string[]
  disabled: boolean
  invalid?: boolean
  onChange(value: string[]): void
}

/** The six digits from a registration e-mail. */
export function VerificationCode(props: VerificationCodeProps) {
  const labelId = useId()
  return (
    <div className="field">
      <span className="field-label" id={labelId}>
        Verification code
      </span>
      <CodeBoxes
        {...props}
        label="Verification code"
        boxLabel={(position) => `Digit ${position} of ${CODE_LENGTH}`}
        inputMode="numeric"
        pattern="[0-9]"
        normalize={(text) => text.replace(/\D/g, '')}
      />
    </div>
  )
}
