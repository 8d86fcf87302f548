/*
 * Checks that a locked capability can be switched off but not on, once for each setting that
 * excludes web search.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { DEFAULT_CAPABILITIES } from '@renderer/services/loomwell/agents/capabilities'
import { CapabilityFields } from './CapabilityFields'

it.each([{ loomwell: 'read_only' }, { external_image_search: true }] as const)(
  'lets people switch off a search that does not go with %o, and not on',
  (other) => {
    const onChange = vi.fn()
    const value = { ...DEFAULT_CAPABILITIES, ...other }
    const fields = (web_search: boolean) => (
      <CapabilityFields groups={[]} value={{ ...value, web_search }} onChange={onChange} />
    )
    const { rerender } = render(fields(false))
    // The label goes on with the state and the reason for the lock, so only its beginning is
    // matched.
    fireEvent.click(screen.getByRole('button', { name: /^Web search/ }))
    expect(onChange).not.toHaveBeenCalled()
    rerender(fields(true))
    fireEvent.click(screen.getByRole('button', { name: /^Web search/ }))
    // `value` still has the default for web search, so nothing else may have changed.
    expect(onChange).toHaveBeenCalledWith(value)
  },
)
