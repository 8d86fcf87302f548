import { useState } from 'react'
import { SlideToggle, type SlideToggleProps } from '../controls/SlideToggle'

interface SavedToggleProps extends Omit<SlideToggleProps, 'onChange'> {
  /** Resolves when `checked` says what holds now. */
  onSave(checked: boolean): Promise<unknown>
}

/** A switch that shows at once what was chosen, and slides back if it could not be saved. */
export function SavedToggle({ checked, onSave, ...toggle }: SavedToggleProps) {
  const [wanted, setWanted] = useState<boolean | null>(null)

  async function save(next: boolean) {
    if (wanted !== null) return
    setWanted(next)
    await onSave(next)
    setWanted(null)
  }
  return (
    <SlideToggle {...toggle} checked={wanted ?? checked} onChange={(next) => void save(next)} />
  )
}
