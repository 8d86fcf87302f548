/*
 * Tests both modes of the control: a single choice moved by keys, and several choices toggled by
 * clicks. The first test leaves `value` at `a` throughout; the second keeps it in state, because
 * there each click builds on the result of the one before.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { describe, expect, it, vi } from 'vitest'
import { SegmentedControl } from './SegmentedControl'

const press = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key })

describe('segmented control', () => {
  const OPTIONS = [
    { value: 'a', label: 'A' },
    { value: 'b', label: 'B' },
    { value: 'c', label: 'C' },
  ]

  it('moves the choice and the focus from one end to the other', () => {
    const onChange = vi.fn()
    render(<SegmentedControl ariaLabel="Size" options={OPTIONS} value="a" onChange={onChange} />)
    const inTabOrder = screen.getAllByRole('radio').filter((option) => option.tabIndex === 0)
    expect(inTabOrder.map((option) => option.textContent)).toEqual(['A'])
    inTabOrder[0]?.focus()
    // Left from the first option wraps round to the last. The mock changes no `value`, so A stays
    // the checked option although C gets the focus.
    press('ArrowLeft')
    expect(onChange).toHaveBeenLastCalledWith('c')
    expect(document.activeElement?.textContent).toBe('C')
    press('Home')
    expect(onChange).toHaveBeenLastCalledWith('a')
  })

  it('keeps the order in which several options were picked', () => {
    function Days() {
      const [value, setValue] = useState<string[]>([])
      return (
        <>
          <SegmentedControl
            ariaLabel="Days"
            multiple
            options={OPTIONS}
            value={value}
            onChange={setValue}
          />
          <output>{value.join()}</output>
        </>
      )
    }
    render(<Days />)
    // The value goes c, then c,b, then c,b,a; the second click on B takes it out and leaves c,a.
    for (const name of ['C', 'B', 'A', 'B']) fireEvent.click(screen.getByRole('button', { name }))
    expect(screen.getByRole('status').textContent).toBe('c,a')
  })
})
