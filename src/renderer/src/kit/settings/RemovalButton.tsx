import { Trash2, Unplug } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { ConfirmDialog, type ConfirmDialogProps } from '../controls/ConfirmDialog'
import { IconButton } from '../controls/IconButton'
import { Spinner } from '../controls/Spinner'

const ICONS = { Remove: <Trash2 />, Disconnect: <Unplug /> }

export const LOST_CREDENTIAL = 'The stored credential is deleted, and nobody can get it back.'

interface RemovalButtonProps {
  verb?: keyof typeof ICONS
  /** What goes, as people know it. */
  name: string
  /** For assistive technology, where the row has the name already. */
  label?: string
  /** A key, a token or a password goes with it. */
  hasSecret?: boolean
  isSaving?: boolean
  onRemove(): Promise<unknown>
  /** What stops working. */
  children: ReactNode
}

/** A button for what nobody can get back. It asks first, everywhere in the same words. */
export function RemovalButton(props: RemovalButtonProps) {
  const { verb = 'Remove', name, label = `${verb} ${name}`, hasSecret, isSaving, children } = props
  const [isAsking, setIsAsking] = useState(false)

  function remove() {
    // The row may go with what it is about. The keyboard is back in it before.
    setIsAsking(false)
    void props.onRemove()
  }
  return (
    <>
      <IconButton
        variant="borderless"
        aria-label={label}
        title={`${verb} ${name}`}
        waiting={isSaving}
        onClick={() => setIsAsking(true)}
      >
        {isSaving ? <Spinner /> : ICONS[verb]}
      </IconButton>
      {isAsking && (
        <RemovalDialog
          {...{ verb, name, hasSecret }}
          onConfirm={remove}
          onClose={() => setIsAsking(false)}
        >
          {children}
        </RemovalDialog>
      )}
    </>
  )
}

type RemovalDialogProps = Pick<RemovalButtonProps, 'verb' | 'name' | 'hasSecret' | 'children'> &
  Pick<ConfirmDialogProps, 'onConfirm' | 'onClose'>

export const RemovalDialog = (props: RemovalDialogProps) => {
  const { verb = 'Remove', name, hasSecret, children, ...answers } = props
  return (
    <ConfirmDialog danger title={`${verb} ${name}`} confirmLabel={verb} {...answers}>
      {children}
      {hasSecret && ` ${LOST_CREDENTIAL}`}
    </ConfirmDialog>
  )
}
