import { Check, X } from 'lucide-react'
import {
  type FormEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useId,
  useRef,
  useState,
} from 'react'
import type { SaveOptions } from '../lib/createSaving'
import { isComposing } from '../lib/isComposing'
import { useSaving } from '../lib/useSaving'
import { classNames } from './classNames'
import { FormMessage } from './FormMessage'
import { IconButton } from './IconButton'
import './NameField.css'
import { Spinner } from './Spinner'
import { useFocusReturn } from './useFocusReturn'

export interface NameFieldProps {
  /** What a screen reader calls the field. */
  label: string
  /** The name so far. */
  name?: string
  placeholder?: string
  maxLength?: number
  /** In front of the name, where the row has its icon. */
  start?: ReactNode
  /** Names the two buttons. Without them Enter saves and Escape cancels. */
  buttons?: { save: string; cancel: string }
  /** Leaving the field saves the name. Otherwise the field stays open. */
  savesOnBlur?: boolean
  /** Nothing can be saved for the moment. */
  waiting?: boolean
  className?: string
  /** Says why this name cannot be had; empty when it can. Without it an empty name closes the field. */
  refuse?(name: string): string
  /** What people read when `onSave` fails. */
  failure?: SaveOptions['failure']
  /** Gets the name without spaces around it, only when it has changed. Fails with the reason. */
  onSave(name: string): Promise<unknown>
  onClose(): void
  /** Finds the name again, which gets the focus when the field closes. */
  findName?(): HTMLElement | null
}

/**
 * Changes a name in its place. Show it instead of the name.
 *
 *     <NameField label="Folder name" name={name} onSave={rename} onClose={() => setIsRenaming(false)} />
 */
export function NameField(props: NameFieldProps) {
  const { label, name = '', start, buttons, waiting = false, refuse, failure } = props
  const { onSave, onClose } = props
  /** The change may show everywhere at once, also while it may still fail. */
  const [before] = useState(name)
  const [draft, setDraft] = useState(name)
  const { save, isSaving, error, setError } = useSaving({ failure, subject: label, done: '' })
  const errorId = useId()
  const form = useRef<HTMLFormElement>(null)
  /** A field that closes loses the focus, which would save the name. */
  const isClosed = useRef(false)

  function close() {
    if (isClosed.current) return
    isClosed.current = true
    onClose()
  }

  async function submit(event?: FormEvent) {
    event?.preventDefault()
    if (isClosed.current || isSaving || waiting) return
    const next = draft.trim()
    const refusal = refuse?.(next) ?? ''
    if (refusal) return setError(refusal)
    if (!next || next === before) return close()
    if (await save(() => onSave(next))) close()
  }
  useFieldEscape(form, close)
  useFocusReturn(props.findName)

  return (
    <form
      ref={form}
      className={classNames('name-field', props.className)}
      onSubmit={(event) => void submit(event)}
    >
      <div className="name-field-row">
        {start}
        <input
          aria-label={label}
          aria-invalid={error ? true : undefined}
          aria-describedby={error ? errorId : undefined}
          autoComplete="off"
          autoFocus
          maxLength={props.maxLength}
          placeholder={props.placeholder}
          spellCheck={false}
          value={draft}
          // Switched off, it would lose the focus and what is typed meanwhile.
          readOnly={isSaving}
          onBlur={() => props.savesOnBlur && void submit()}
          onChange={({ target }) => {
            setDraft(target.value)
            setError('')
          }}
          onFocus={({ target }) => target.select()}
        />
        {buttons && (
          <>
            <IconButton
              type="submit"
              variant="borderless"
              size="xs"
              aria-label={buttons.save}
              title={buttons.save}
              waiting={waiting || isSaving}
            >
              {isSaving ? <Spinner /> : <Check />}
            </IconButton>
            <IconButton
              variant="borderless"
              size="xs"
              aria-label={buttons.cancel}
              title={buttons.cancel}
              onClick={close}
            >
              <X />
            </IconButton>
          </>
        )}
      </div>
      {error && (
        <FormMessage id={errorId} role="alert">
          {error}
        </FormMessage>
      )}
    </form>
  )
}

/**
 * Takes an Escape in the form before a menu, panel or page around it can. While somebody composes a word, in
 * Japanese or Chinese for instance, Escape is for that word alone.
 */
function useFieldEscape(form: { current: HTMLElement | null }, onEscape: () => void) {
  const escape = useEffectEvent(onEscape)
  useEffect(() => {
    const listen = (event: KeyboardEvent) => {
      const isInside = event.target instanceof Node && form.current?.contains(event.target)
      if (event.key !== 'Escape' || !isInside) return
      event.stopImmediatePropagation()
      if (isComposing(event)) return
      event.preventDefault()
      escape()
    }
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [form])
}
