import { Button, type ButtonProps } from '../controls/Button'

interface SaveButtonProps extends Pick<ButtonProps, 'type' | 'onClick' | 'children'> {
  isSaving: boolean
  isChanged?: boolean
  /** What is missing before it can be saved. */
  problem?: string | false | null
}

/** Saves a form of the settings: plain and off until there is something to save, and says why. */
export function SaveButton({ isSaving, isChanged = true, problem, ...button }: SaveButtonProps) {
  const hindrance = isChanged ? problem : 'Nothing has changed yet.'
  return (
    <Button
      {...button}
      variant={hindrance ? 'secondary' : 'primary'}
      loading={isSaving}
      disabled={hindrance}
    />
  )
}
