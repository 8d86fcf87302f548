/*
 * Shows either a row of buttons, one for each group of starter prompts, or the panel of the group
 * that is open. Pointing at a prompt or focusing it hands its text to onPreview, leaving it hands
 * over null, and a click hands it to onChoose. Which group is open, and which was closed last,
 * decides where the focus goes when row and panel change places.
 */
import {
  ArrowRight,
  ChartColumn,
  type LucideIcon,
  PenLine,
  Search,
  Sprout,
  X,
  Zap,
} from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Toolbar } from '@renderer/kit/controls/Toolbar'
import { Button } from '@renderer/kit/controls/Button'
import { IconButton } from '@renderer/kit/controls/IconButton'
import './ChatStart.css'
import { type StarterGroup, type StarterGroupId, starterPromptGroups } from './starterGroups'

/**
 * The Record asks for an icon for every group id, so a new id without one does not compile.
 */
const ICONS: Readonly<Record<StarterGroupId, LucideIcon>> = {
  'get-started': Sprout,
  find: Search,
  write: PenLine,
  analyze: ChartColumn,
  automate: Zap,
}

interface StarterPromptsProps {
  userCreatedAt?: string | null
  onChoose: (prompt: string) => void
  /** Null when nothing is pointed at any more. */
  onPreview: (prompt: string | null) => void
}

/** Requests to begin with, below the field of an empty chat. Key it by the chat. */
export function StarterPrompts({ userCreatedAt, onChoose, onPreview }: StarterPromptsProps) {
  // Worked out once, on mounting: a userCreatedAt that changes later regroups nothing until the
  // component is mounted anew.
  const [groups] = useState(() => starterPromptGroups(userCreatedAt, Date.now()))
  // New users find the first group open already.
  const [open, setOpen] = useState(() => (groups[0]?.id === 'get-started' ? groups[0] : null))
  /** Whose button gets the focus back. */
  const [closed, setClosed] = useState<StarterGroup | null>(null)
  // Stays false for a panel that was open from the start, which therefore leaves the focus where
  // it is.
  const [wasOpened, setWasOpened] = useState(false)

  if (open)
    return (
      <StarterPromptPanel
        group={open}
        takesFocus={wasOpened}
        onPreview={onPreview}
        onChoose={(prompt) => {
          // Forgets the closed group as well, or its button would take the focus when the row
          // comes back.
          setOpen(null)
          setClosed(null)
          onChoose(prompt)
        }}
        onClose={() => {
          // The row is mounted anew after this, and autoFocus works on mounting: the button of
          // this group gets the focus.
          setOpen(null)
          setClosed(open)
        }}
      />
    )
  return (
    <Toolbar className="starter-prompts" label="Starter prompts">
      {groups.map((group) => {
        const Icon = ICONS[group.id]
        return (
          <Button
            key={group.id}
            variant="ghost"
            autoFocus={group === closed}
            onClick={() => {
              setWasOpened(true)
              setOpen(group)
            }}
          >
            <Icon />
            {group.label}
          </Button>
        )
      })}
    </Toolbar>
  )
}

interface StarterPromptPanelProps extends Omit<StarterPromptsProps, 'userCreatedAt'> {
  group: StarterGroup
  /** Somebody has opened it, and goes on in it. */
  takesFocus: boolean
  onClose: () => void
}

function StarterPromptPanel({
  group,
  takesFocus,
  onChoose,
  onPreview,
  onClose,
}: StarterPromptPanelProps) {
  const Icon = ICONS[group.id]
  const section = useRef<HTMLElement>(null)
  useEffect(() => {
    // The section can take the focus because of its tabIndex of -1, which also keeps it out of the
    // Tab order.
    if (takesFocus) section.current?.focus()
  }, [takesFocus])
  // A button that goes is neither left nor blurred, and a field that shows a preview cannot be written in.
  useEffect(() => () => onPreview(null), [onPreview])
  return (
    <section
      ref={section}
      className="starter-panel"
      aria-label={group.label}
      tabIndex={-1}
      onKeyDown={(event) => {
        // Heard from the prompts and the close button too, as their key events bubble up to the
        // section.
        if (event.key !== 'Escape') return
        event.preventDefault()
        onClose()
      }}
    >
      <header>
        <Icon />
        <span>{group.label}</span>
        <IconButton
          variant="borderless"
          size="sm"
          aria-label="Close starter prompts"
          title="Close starter prompts"
          onClick={onClose}
        >
          <X />
        </IconButton>
      </header>
      <ul>
        {group.prompts.map(({ label, prompt }) => (
          <li key={label}>
            <button
              type="button"
              // Not when the list moves under a pointer that rests: somebody may be writing.
              onPointerMove={() => onPreview(prompt)}
              onPointerLeave={() => onPreview(null)}
              onFocus={() => onPreview(prompt)}
              onBlur={() => onPreview(null)}
              onClick={() => onChoose(prompt)}
            >
              <span>{label}</span>
              <ArrowRight />
            </button>
          </li>
        ))}
      </ul>
    </section>
  )
}
