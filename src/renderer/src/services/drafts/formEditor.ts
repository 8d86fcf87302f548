import { createStore } from 'zustand/vanilla'
import type { Saving } from '@renderer/kit/lib/createSaving'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import type { Check } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { mergeChanges } from './mergeChanges'
import type { Connection } from '../session/connection'
import { keptValuesOf } from './keptValues'

export interface Edited<Row, Form> {
  /** As the deployment has it; null for a new one. */
  record: Row | null
  form: Form
}

/**
 * A form that people open for a new record or for one of a list. What was typed is there when it is opened again,
 * until it is saved or cancelled. Secrets are never written to the disk: they last as long as the page.
 */
export interface FormEditor<Row, Form> {
  /** `edited` is null while there is no form. */
  readonly store: ReadableStore<{ edited: Edited<Row, Form> | null }>
  open(record: Row | null): Promise<void>
  change(part: Partial<Form>): void
  /** The deployment has stored some of it: the rest is still to be saved, to what there is now. */
  follow(record: Row): void
  close(): void
  /** Forgets what was typed and closes the form, if it is still the one that is open. */
  end(edited?: Edited<Row, Form>): void
}

/** What was typed, and what stood in the form before. */
interface TypedForm<Form> {
  before: Form
  form: Form
}

interface FormKind<Row, Form> {
  /** Names what is kept. */
  kind: string
  isForm: Check<Form>
  formOf(record: Row | null): Form
  withoutSecrets(form: Form): Form
}

const NEW = 'new'

export function createFormEditor<Row extends { id: string }, Form extends object>(
  connection: Pick<Connection, 'session' | 'drafts'>,
  { kind, isForm, formOf, withoutSecrets }: FormKind<Row, Form>,
): FormEditor<Row, Form> {
  const store = createStore<{ edited: Edited<Row, Form> | null }>()(() => ({ edited: null }))
  const isTyped = (value: unknown): value is TypedForm<Form> =>
    isRecord(value) && isForm(value.before) && isForm(value.form)
  const kept = keptValuesOf(connection, kind, isTyped)
  const typed = new Map<string, TypedForm<Form>>()
  const close = () => store.setState({ edited: null })
  /** The open form as the deployment's record has it. */
  let before = formOf(null)

  function keep(record: Row | null, form: Form) {
    const id = record?.id ?? NEW
    typed.set(id, { before, form })
    kept.keep(id, { before, form: withoutSecrets(form) })
  }

  function forget(record: Row | null) {
    const id = record?.id ?? NEW
    typed.delete(id)
    kept.keep(id, null)
  }

  /** What others have changed since is as they left it. A typed secret belongs to the address that it was typed for. */
  function rejoin(left: TypedForm<Form>, now: Form): Form {
    const { form } = left
    if (!hasSameContent(withoutSecrets(form), form)) return form
    return mergeChanges(left.before, form, now, { isWhole: (place) => place.length > 0 })
  }

  return {
    store,
    close,
    async open(record) {
      const id = record?.id ?? NEW
      const left = typed.get(id) ?? (await kept.read(id)).at(-1)
      before = formOf(record)
      store.setState({ edited: { record, form: left ? rejoin(left, before) : before } })
    },
    change(part) {
      const { edited } = store.getState()
      if (!edited) return
      const form = { ...edited.form, ...part }
      store.setState({ edited: { ...edited, form } })
      keep(edited.record, form)
    },
    follow(record) {
      const { edited } = store.getState()
      if (!edited) return
      forget(edited.record)
      before = formOf(record)
      keep(record, edited.form)
      store.setState({ edited: { ...edited, record } })
    },
    end(ended = store.getState().edited ?? undefined) {
      if (!ended) return
      forget(ended.record)
      if (store.getState().edited?.record?.id === ended.record?.id) close()
    },
  }
}

/**
 * Whoever leaves a form while it is saved and comes back meanwhile finds the same form, which closes once it is
 * saved. Otherwise there is a new one each time.
 */
export function reopenWhileSaving<Editor>(create: (connection: Connection) => Editor) {
  const last = new WeakMap<Connection, Editor>()
  return (connection: Connection, { store }: Pick<Saving, 'store'>): Editor => {
    const unfinished = store.getState().isSaving ? last.get(connection) : undefined
    const editor = unfinished ?? create(connection)
    last.set(connection, editor)
    return editor
  }
}
