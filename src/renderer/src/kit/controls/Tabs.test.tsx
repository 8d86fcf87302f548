/*
 * Tests where the focus goes when tabs are chosen, closed or vanish, and that a text opens at its
 * top. `Files` plays the owner of the tabs: it holds the open names and the selected one, so
 * closing really removes a tab. It uses the `workspace` variant, which hides the tab list once a
 * single tab is left.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { describe, expect, it } from 'vitest'
import { Tabs } from './Tabs'

const press = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key })

const focusedText = () => document.activeElement?.textContent

describe('tabs', () => {
  /** A page that cannot be closed, and open files that can. */
  function Files({ names }: { names: string[] }) {
    const [open, setOpen] = useState(names)
    // The last file starts out selected, or Chat when there is none.
    const [value, setValue] = useState(names.at(-1) ?? 'Chat')
    function close(name: string) {
      setOpen(open.filter((other) => other !== name))
      // Closing a tab that is not selected leaves the selection alone.
      if (value === name) setValue('Chat')
    }
    return (
      <Tabs
        label="Files"
        variant="workspace"
        value={value}
        onChange={setValue}
        actions={<button>New</button>}
        items={[
          { value: 'Chat', label: 'Chat' },
          ...open.map((name) => ({
            value: name,
            label: name,
            close: { label: `Close ${name}`, onClose: () => close(name) },
          })),
        ]}
      >
        {value} panel
      </Tabs>
    )
  }

  const tab = (name: string) => screen.getByRole('tab', { name })

  it('selects by key, from one end to the other', () => {
    render(<Files names={['A', 'B']} />)
    tab('B').focus()
    press('ArrowRight')
    expect([focusedText(), screen.getByRole('tabpanel').textContent]).toEqual([
      'Chat',
      'Chat panel',
    ])
    press('ArrowRight')
    expect(focusedText()).toBe('A')
    press('End')
    expect(focusedText()).toBe('B')
    // `fireEvent` returns false once a handler prevents the default, so true shows that the key
    // with Alt was left untouched.
    const isLeftToBrowser = fireEvent.keyDown(tab('B'), { key: 'ArrowLeft', altKey: true })
    expect([focusedText(), isLeftToBrowser]).toEqual(['B', true])
  })

  it('leaves the focus on the selected tab when another one is closed by its button', () => {
    render(<Files names={['A', 'B', 'C']} />)
    fireEvent.click(screen.getByRole('button', { name: 'Close A' }))
    // C was selected from the start, and closing A by its button does not change that.
    expect(focusedText()).toBe('C')
    // By key it is the focused tab itself that goes, and the focus lands on the first one
    // remaining.
    press('Delete')
    expect(focusedText()).toBe('Chat')
  })

  it('moves the focus into the panel when the tabs disappear with the last file', () => {
    render(<Files names={['A']} />)
    tab('A').focus()
    // Chat and A are two tabs, so closing A takes away the whole list and with it any tab that
    // could get the focus.
    press('Delete')
    expect(screen.queryByRole('tablist')).toBeNull()
    expect(screen.getByRole('button', { name: 'New' })).toBeTruthy()
    expect(document.activeElement).toBe(screen.getByText('Chat panel'))
  })

  it('begins each text at its top', () => {
    const texts = (value: string) => (
      <Tabs
        label="Texts"
        items={[
          { value: 'a', label: 'A' },
          { value: 'b', label: 'B' },
        ]}
        value={value}
        onChange={() => {}}
      >
        {value}
      </Tabs>
    )
    const { rerender } = render(texts('a'))
    // The same element would keep this 400; a new `value` gives the panel a new key and so a fresh
    // element.
    screen.getByRole('tabpanel').scrollTop = 400
    rerender(texts('b'))
    expect(screen.getByRole('tabpanel').scrollTop).toBe(0)
  })
})
