import type { ChainedCommands, Editor } from '@tiptap/core'
import {
  ArrowDown,
  ArrowLeft,
  ArrowRight,
  ArrowUp,
  Copy,
  Heading,
  type LucideIcon,
  Plus,
  Trash2,
} from 'lucide-react'
import type { RefObject } from 'react'
import { FloatingMenu, FloatingMenuItem } from '@renderer/kit/controls/FloatingMenu'
import { activeTable, duplicateTableAxis, moveTableAxis, type TableAxis } from './tableActions'

interface TableAction {
  label: string
  icon: LucideIcon
  /** Why it can't be done now. */
  refusal: false | string
  run: () => void
}

const SPANNED = 'Some cells of this table span others.'

function actionsFor(editor: Editor, axis: TableAxis): TableAction[] {
  const isRectangular = activeTable(editor.state)?.rectangular ?? false
  const move = (label: string, icon: LucideIcon, direction: -1 | 1): TableAction => ({
    label,
    icon,
    refusal:
      !moveTableAxis(editor, axis, direction, false) &&
      (isRectangular ? `No ${axis} can be there.` : SPANNED),
    run: () => moveTableAxis(editor, axis, direction),
  })
  const command = (
    label: string,
    icon: LucideIcon,
    change: (chain: ChainedCommands) => ChainedCommands,
  ): TableAction => ({
    label,
    icon,
    refusal: !change(editor.can().chain()).run() && `The table has no other ${axis}.`,
    run: () => change(editor.chain()).run(),
  })
  const duplicate: TableAction = {
    label: `Duplicate ${axis}`,
    icon: Copy,
    refusal: !isRectangular && SPANNED,
    run: () => duplicateTableAxis(editor, axis),
  }
  const own =
    axis === 'row'
      ? [
          move('Move row up', ArrowUp, -1),
          move('Move row down', ArrowDown, 1),
          command('Add row above', Plus, (chain) => chain.addRowBefore()),
          command('Add row below', Plus, (chain) => chain.addRowAfter()),
          duplicate,
          command('Delete row', Trash2, (chain) => chain.deleteRow()),
        ]
      : [
          move('Move column left', ArrowLeft, -1),
          move('Move column right', ArrowRight, 1),
          command('Add column before', Plus, (chain) => chain.addColumnBefore()),
          command('Add column after', Plus, (chain) => chain.addColumnAfter()),
          duplicate,
          command('Delete column', Trash2, (chain) => chain.deleteColumn()),
        ]
  return [
    ...own,
    command('Toggle header row', Heading, (chain) => chain.toggleHeaderRow()),
    command('Delete table', Trash2, (chain) => chain.deleteTable()),
  ]
}

interface TableMenuProps {
  editor: Editor
  axis: TableAxis
  anchorRef: RefObject<HTMLElement | null>
  onClose: () => void
}

/** What can be done with the selected row or column. */
export const TableMenu = ({ editor, axis, anchorRef, onClose }: TableMenuProps) => (
  <FloatingMenu
    label={axis === 'row' ? 'Row options' : 'Column options'}
    anchorRef={anchorRef}
    placement="under"
    onClose={onClose}
  >
    {actionsFor(editor, axis).map(({ label, icon: Icon, refusal, run }) => (
      <FloatingMenuItem
        key={label}
        icon={<Icon />}
        disabled={refusal}
        onSelect={() => {
          run()
          editor.view.focus()
        }}
      >
        {label}
      </FloatingMenuItem>
    ))}
  </FloatingMenu>
)
