/*
 * Follows one secret through a save that fails and a second one that succeeds, and checks what is
 * sent, shown and kept after each.
 */
import { systemClock } from '@shared/time/clock'
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { type PagePlatform, PlatformContext } from '@renderer/services/session/platform'
import { SecretDialog } from './SecretDialog'

it('hands on a secret once, keeps it typed when that fails, and repeats it nowhere', async () => {
  // The error repeats the secret, so the message expected below shows that it is taken out before
  // people read it.
  const onSave = vi.fn((secret: string): Promise<unknown> =>
    Promise.reject(new Error(`Unknown token ${secret}`)),
  )
  const onDone = vi.fn()
  const platform: Partial<PagePlatform> = { clock: systemClock }
  render(
    <PlatformContext value={platform as PagePlatform}>
      <SecretDialog
        appLabel="GitHub"
        description="Installs it."
        fieldLabel="Token"
        done="GitHub connected."
        onSave={onSave}
        onDone={onDone}
        onClose={() => {}}
      />
    </PlatformContext>,
  )
  const submit = screen.getByRole<HTMLButtonElement>('button', { name: 'Add GitHub' })
  const field = screen.getByLabelText<HTMLInputElement>('Token')
  // Two blanks are trimmed to nothing, so the form counts as not filled in.
  fireEvent.change(field, { target: { value: '  ' } })
  expect([submit.getAttribute('aria-disabled'), field.type]).toEqual(['true', 'password'])

  fireEvent.change(field, { target: { value: ' tok-7781 ' } })
  await act(async () => fireEvent.click(submit))
  // The blanks around the secret are not sent, though the field still holds them afterwards.
  expect(onSave.mock.calls.map(([secret]) => secret)).toEqual(['tok-7781'])
  expect(screen.getByRole('alert').textContent).toBe('Server Error: Unknown token [redacted]')
  expect([field.value, onDone.mock.calls.length]).toEqual([' tok-7781 ', 0])

  // Only the next call succeeds. The second click sends what is still in the field, with nothing
  // typed again.
  onSave.mockResolvedValueOnce(undefined)
  await act(async () => fireEvent.click(submit))
  expect(onDone).toHaveBeenCalledWith('GitHub connected.')
})
