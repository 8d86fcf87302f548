/*
 * Lists the speakers of the transcript for one row and lets somebody choose, rename or add one.
 * The speakers come from the context; each change builds a new Speakers value with the functions
 * of the speakers module and hands it to onChange. Choosing and adding then report that the row
 * has its speaker, while a rename does not, so the menu can stay open after it. Renaming also
 * needs the rows, since taking the name of another speaker moves rows to that one.
 */
import { Pencil, Plus } from 'lucide-react'
import { createContext, type FormEvent, type KeyboardEvent, use, useRef, useState } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { NameField } from '@renderer/kit/controls/NameField'
import { itemReachedBy } from '@renderer/kit/controls/rovingFocus'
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

/**
 * Without a provider the list is empty and changes go nowhere.
 */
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
  // The id of the speaker whose entry is replaced by the name field, or null. One id is enough, as
  // a second rename takes the place of the first.
  const [renamed, setRenamed] = useState<string | null>(null)
  const list = useRef<HTMLDivElement>(null)

  // For the changes that settle who spoke this row: the new value is passed on first, then the
  // owner of the menu is told.
  function choose(next: Speakers) {
    onChange(next)
    onChosen()
  }

  function moveByKey(event: KeyboardEvent) {
    // The rename field lies inside the list, so its key presses arrive here too. They have to stay
    // with the text that is being typed.
    if (event.target instanceof HTMLInputElement) return
    const entries = [...(list.current?.querySelectorAll<HTMLElement>('[role=menuitem]') ?? [])]
    // The focus may be on the pencil, which is not a menu item itself. Looking inside the parent
    // finds the entry that the pencil belongs to, so moving goes on from there.
    const focused = entries.find((entry) => entry.parentElement?.contains(document.activeElement))
    const next = itemReachedBy(event, entries, focused, 'vertical')
    // A key that leads to no entry keeps its usual effect.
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
            <NameField
              key={id}
              label={`Rename speaker ${name}`}
              name={name}
              buttons={{ save: `Save speaker name ${name}`, cancel: 'Cancel' }}
              onSave={(next) => Promise.resolve(onChange(renameSpeaker(speakers, rows, id, next)))}
              onClose={() => setRenamed(null)}
              findName={() => list.current?.querySelector<HTMLElement>('[role=menuitem]') ?? null}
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
      <NewSpeakerForm onAdd={(name) => choose(addSpeaker(speakers, row, name))} />
    </>
  )
}

/**
 * Stands outside the list element, so keys pressed in this field do not reach moveByKey.
 */
function NewSpeakerForm({ onAdd }: { onAdd(name: string): void }) {
  const [name, setName] = useState('')
  // Submitting a form would load the page anew without preventDefault. A name of nothing but
  // spaces is ignored, and " Ines " is added as "Ines".
  function add(event: FormEvent) {
    event.preventDefault()
    if (name.trim()) onAdd(name.trim())
  }
  return (
    <form className="new-speaker" onSubmit={add}>
      <input
        className="text-input text-input--md"
        aria-label="Add a speaker"
        placeholder="Type a name…"
        value={name}
        onChange={({ target }) => setName(target.value)}
      />
      <IconButton
        type="submit"
        variant="borderless"
        size="xs"
        aria-label="Add speaker"
        title="Add speaker"
      >
        <Plus />
      </IconButton>
    </form>
  )
}
