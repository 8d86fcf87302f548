/*
 * Checks how dialogs treat focus, Escape and presses, with small components that open them the way
 * a page would. Most cases follow one path: focus an opener, show the dialog, dismiss it, and see
 * where the focus went. The others send events to the dialog and check that nothing behind it
 * hears them.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useRef, useState } from 'react'
import { describe, expect, it, vi } from 'vitest'
import { AppModal } from './AppModal'
import { ConfirmDialog } from './ConfirmDialog'

/** A menu whose entry opens a dialog and is gone when the dialog closes. */
function DeleteFromMenu({ onDelete }: { onDelete: () => void }) {
  // Each state shows other elements, so the "Delete…" entry is already unmounted while the dialog
  // is open. That leaves the trigger as the only control here that can take the focus back.
  const [state, setState] = useState<'closed' | 'menu' | 'dialog'>('closed')
  const trigger = useRef<HTMLButtonElement>(null)
  return (
    <>
      <button ref={trigger} onClick={() => setState('menu')}>
        Menu
      </button>
      {state === 'menu' && <button onClick={() => setState('dialog')}>Delete…</button>}
      {state === 'dialog' && (
        <ConfirmDialog
          title="Delete chat?"
          confirmLabel="Delete"
          returnFocusRef={trigger}
          onConfirm={onDelete}
          onClose={() => setState('closed')}
        >
          This cannot be undone.
        </ConfirmDialog>
      )}
    </>
  )
}

function RenameDialog() {
  const [open, setOpen] = useState(false)
  return (
    <>
      <button onClick={() => setOpen(true)}>Rename</button>
      {open && (
        <AppModal ariaLabel="Rename" onClose={() => setOpen(false)}>
          <input aria-label="Name" autoFocus />
        </AppModal>
      )}
    </>
  )
}

function press(name: string) {
  const button = screen.getByRole('button', { name })
  // `fireEvent.click` does not move the focus as a real press does. Without this call the dialog
  // would find no opener to return to.
  button.focus()
  fireEvent.click(button)
}

describe('dialogs', () => {
  it('starts on the harmless answer and gives the focus back to the control behind the menu', async () => {
    render(<DeleteFromMenu onDelete={vi.fn()} />)
    press('Menu')
    press('Delete…')
    expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Cancel' }))
    fireEvent.keyDown(document.activeElement ?? document, { key: 'Escape' })
    expect(screen.queryByRole('dialog')).toBeNull()
    // The focus comes back some time after the dialog has left the page, so an immediate check
    // would fail.
    await waitFor(() =>
      expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Menu' })),
    )
  })

  it('returns the focus to its opener although a field inside took it at once', async () => {
    render(<RenameDialog />)
    press('Rename')
    expect(document.activeElement).toBe(screen.getByRole('textbox', { name: 'Name' }))
    press('Close')
    await waitFor(() =>
      expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Rename' })),
    )
  })

  it('returns the focus to the opener of the dialog that was shown while it loaded', async () => {
    // A changed key makes React remove one dialog and mount the other in the same commit, instead
    // of updating the first.
    const page = (key?: string) => (
      <>
        <button>Access</button>
        {key && <AppModal key={key} ariaLabel={key} onClose={() => rerender(page())} />}
      </>
    )
    const { rerender } = render(page())
    const opener = screen.getByRole('button', { name: 'Access' })
    opener.focus()
    rerender(page('Loading'))
    rerender(page('Rules'))
    // The first dialog gives the focus back in a task of its own, as long as nothing else has it.
    await new Promise((done) => setTimeout(done))
    press('Close')
    // The second dialog mounted while the first was being removed, yet the focus must end on the
    // button that was focused before both.
    await waitFor(() => expect(document.activeElement).toBe(opener))
  })

  it('pulls the focus back when something behind it asks for it', () => {
    render(<RenameDialog />)
    press('Rename')
    screen.getByText('Rename').focus()
    // Checked without waiting: the focus must be back by the time `focus()` returns.
    expect(document.activeElement).toBe(screen.getByRole('textbox', { name: 'Name' }))
  })

  it('keeps Escape from the page behind, even when it cannot be closed', () => {
    const closePage = vi.fn()
    // The window is the last stop of a bubbling event, so this listener hears each Escape that the
    // dialog lets through.
    window.addEventListener('keydown', closePage)
    render(<AppModal ariaLabel="Saving" />)
    fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
    window.removeEventListener('keydown', closePage)
    expect(screen.getByRole('dialog')).toBeTruthy()
    expect(closePage).not.toHaveBeenCalled()
  })

  it('keeps presses inside it from the row it was opened from', () => {
    const openRow = vi.fn()
    // React events bubble along the component tree, also out of a portal. A click in the dialog
    // would therefore reach this row, although the dialog sits under `body` in the page.
    render(
      <div onClick={openRow}>
        <AppModal ariaLabel="Access">
          <button>Save</button>
        </AppModal>
      </div>,
    )
    fireEvent.click(screen.getByText('Save'))
    expect(openRow).not.toHaveBeenCalled()
  })

  it('closes by a press on the backdrop, not by a text selection that ends there', () => {
    const onClose = vi.fn()
    render(
      <AppModal ariaLabel="Access" onClose={onClose} closeOnBackdrop>
        <p>Who can read this</p>
      </AppModal>,
    )
    // `FocusScope` is rendered with `asChild` and adds no element of its own, so the parent of the
    // dialog is the backdrop.
    const backdrop = screen.getByRole('dialog').parentElement as HTMLElement
    fireEvent.pointerDown(screen.getByText('Who can read this'))
    // When a press begins on the text and ends outside the dialog, browsers send the click to the
    // backdrop, their common ancestor.
    fireEvent.click(backdrop)
    expect(onClose).not.toHaveBeenCalled()
    // This press begins on the backdrop itself and so clears what the earlier one left behind.
    fireEvent.pointerDown(backdrop)
    fireEvent.click(backdrop)
    expect(onClose).toHaveBeenCalledOnce()
  })
})
