import { Check, Pencil, Plus } from 'lucide-react'
import {
  createContext,
  type FormEvent,
  type KeyboardEvent,
  type ReactNode,
  use,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { itemReachedBy } from '@renderer/kit/controls/rovingFocus'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import type { TranscriptRow } from './parseTranscript'
import { addSpeaker, assignSpeaker, renameSpeaker, type Speaker, type Speakers } from './speakers'

export interface SpokenRow {
  row: TranscriptRow
  speaker: Speaker
}

/** Everybody who speaks in the transcript on screen. */
interface SpeakersOnScreen {
  rows: readonly TranscriptRow[]
  speakers: Speakers
  onChange(speakers: Speakers): void
}

export const TranscriptSpeakers = createContext<SpeakersOnScreen>({
  rows: [],
  speakers: { speakers: [], assignments: {} },
  onChange() {},
})

interface SpeakerMenuProps extends SpokenRow {
  /** The row has its speaker. */
  onChosen(): void
}

/** Says who spoke a row, and what the speakers are called. */
export function SpeakerMenu({ row, speaker: current, onChosen }: SpeakerMenuProps) {
  const { rows, speakers, onChange } = use(TranscriptSpeakers)
  const [renamed, setRenamed] = useState<string | null>(null)
  const list = useRef<HTMLDivElement>(null)

  function choose(next: Speakers) {
    onChange(next)
    onChosen()
  }

  function moveByKey(event: KeyboardEvent) {
    if (event.target instanceof HTMLInputElement) return
    const entries = [...(list.current?.querySelectorAll<HTMLElement>('[role=menuitem]') ?? [])]
    const focused = entries.find((entry) => entry.parentElement?.contains(document.activeElement))
    const next = itemReachedBy(event.key, entries, focused, 'vertical')
    if (!next) return
    event.preventDefault()
    next.focus()
  }

  return (
    <>
      <div className="floating-menu-label">Speakers</div>
      <div
        ref={list}
        className="speaker-list"
        role="menu"
        aria-label={`Speakers for transcript row ${row.timestamp}`}
        onKeyDown={moveByKey}
      >
        {speakers.speakers.map(({ id, name }) =>
          id === renamed ? (
            <NameForm
              key={id}
              label={`Rename speaker ${name}`}
              name={name}
              submit={{ label: `Save speaker name ${name}`, icon: <Check /> }}
              findNext={() => list.current?.querySelector<HTMLElement>('[role=menuitem]') ?? null}
              onCancel={() => setRenamed(null)}
              onSubmit={(next) => {
                onChange(renameSpeaker(speakers, rows, id, next))
                setRenamed(null)
              }}
            />
          ) : (
            <div
              key={id}
              role="presentation"
              className={classNames('speaker-entry', id === current.id && 'is-current')}
            >
              <button
                type="button"
                role="menuitem"
                className="floating-menu-item"
                aria-label={`Use speaker ${name}`}
                aria-current={id === current.id || undefined}
                onClick={() => choose(assignSpeaker(speakers, row, id))}
              >
                <span className="floating-menu-item-label">{name}</span>
              </button>
              <IconButton
                variant="borderless"
                size="xs"
                aria-label={`Rename speaker ${name}`}
                title="Rename"
                onClick={() => setRenamed(id)}
              >
                <Pencil />
              </IconButton>
            </div>
          ),
        )}
      </div>
      <NameForm
        label="Add a speaker"
        placeholder="Type a name…"
        submit={{ label: 'Add speaker', icon: <Plus /> }}
        onSubmit={(name) => choose(addSpeaker(speakers, row, name))}
      />
    </>
  )
}

interface NameFormProps {
  label: string
  placeholder?: string
  /** The name that is changed; the field has the focus then. */
  name?: string
  submit: { label: string; icon: ReactNode }
  /** Gets the focus when the form is gone, and with it whatever opened it. */
  findNext?(): HTMLElement | null
  onCancel?(): void
  onSubmit(name: string): void
}

function NameForm(props: NameFormProps) {
  const { label, placeholder, name, submit, findNext, onCancel, onSubmit } = props
  const [draft, setDraft] = useState(name ?? '')
  useFocusReturn(findNext)

  const cancelByKey = useEffectEvent((event: KeyboardEventInit & Event) => {
    if (event.key !== 'Escape' || !onCancel) return
    event.preventDefault()
    event.stopImmediatePropagation()
    onCancel()
  })
  useEffect(() => {
    // The menu around the field takes the next Escape.
    const listen = (event: Event) => cancelByKey(event)
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [])

  function save(event: FormEvent) {
    event.preventDefault()
    if (draft.trim()) onSubmit(draft.trim())
  }

  return (
    <form className="speaker-name-form" onSubmit={save}>
      <input
        className="text-input text-input--md"
        aria-label={label}
        placeholder={placeholder}
        autoFocus={name !== undefined}
        onFocus={({ target }) => target.select()}
        value={draft}
        onChange={({ target }) => setDraft(target.value)}
      />
      <IconButton
        type="submit"
        variant="borderless"
        size="xs"
        aria-label={submit.label}
        title={submit.label}
      >
        {submit.icon}
      </IconButton>
    </form>
  )
}
