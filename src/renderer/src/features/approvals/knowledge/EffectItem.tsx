/*
 * Shows one effect of a knowledge plan as a list item. The action picks a title from a table,
 * whose entries share a few helpers that put a verb before the source, the destination or both.
 * Copies and moves also say how documents end up classified. Writes and replacements add a diff of
 * the text, and the record below holds what the diff doesn't show.
 */
import type { ReactNode } from 'react'
import { WholeTextDiff } from '@renderer/features/comparison'
import { isRecord } from '@shared/json/records'
import { PathText } from '@renderer/kit/controls/ExactText'
import './EffectItem.css'
import { ExactRecord } from '../exactReview/ExactValue'
import type { KnowledgeEffect } from './knowledgeEffects'

/**
 * Verbs for write_document, chosen by the operation behind it. An operation not listed here shows
 * the raw action name instead.
 */
const WRITES: Readonly<Record<string, string>> = {
  createDocument: 'Create',
  replaceDocument: 'Replace',
  editDocument: 'Edit',
  resolveDocumentConflict: 'Edit',
}

const pathOf = (value: unknown) => <PathText path={String(value)} />

const onTarget = (verb: string, { destination_path }: KnowledgeEffect) => (
  <>
    <b>{verb}</b> {pathOf(destination_path)}
  </>
)

const onSource = (verb: string, { source_path }: KnowledgeEffect) => (
  <>
    <b>{verb}</b> {pathOf(source_path)}
  </>
)

/**
 * Builds on onSource, so "Copy" gives the verb and source, then "to" and the destination, then any
 * change of classification.
 */
const between = (verb: string, effect: KnowledgeEffect) => (
  <>
    {onSource(verb, effect)} to {pathOf(effect.destination_path)}
    <Results effect={effect} />
  </>
)

/** How documents are classified afterwards, which need not be what the agent asked for. */
function Results({ effect }: { effect: KnowledgeEffect }) {
  // Classification effects may sit on the effect itself or inside its relocation review; both
  // lists are judged together.
  const { relocation_review: relocation, classification_effects: moved } = effect
  const others = isRecord(relocation) ? relocation.classification_effects : []
  // Anything that is no list or no record is dropped. An entry without a result falls back to its
  // after, but a result of null stays null, because it stands for unclassified.
  const results = [moved, others]
    .flatMap((each) => (Array.isArray(each) ? each : []))
    .filter(isRecord)
    .map(({ before, after, result = after }) => ({ before, result }))
  // Holds the final levels of unchanged documents as well. If one goes from "a" to "b" and another
  // stays "b", there is one level and the title says "as b"; had the other stayed "a", it would
  // say that classifications change.
  const levels = new Set(results.map(({ result }) => result))
  // Also true for an empty list, so past this line there is at least one level to name.
  if (results.every(({ before, result }) => before === result)) return null
  if (levels.size > 1)
    return (
      <>
        , <b>changing classifications</b>
      </>
    )
  return (
    <>
      {' '}
      as <b>{levelOf([...levels][0])}</b>
    </>
  )
}

const levelOf = (level: unknown) => String(level ?? 'Unclassified (null)')

/** What an effect does in plain words, told by its checked members alone. */
const TITLES: Readonly<Record<string, (effect: KnowledgeEffect) => ReactNode>> = {
  mkdir: (effect) => onTarget('Create folder', effect),
  copy: (effect) => between('Copy', effect),
  shared_copy: (effect) => between('Copy', effect),
  structural_copy: (effect) => between('Copy', effect),
  structural_move: (effect) => between('Move', effect),
  trash_move: (effect) => onSource('Move to Trash', effect),
  shared_trash: (effect) => onSource('Move to Trash', effect),
  restore_move: (effect) => onTarget('Restore', effect),
  replace_document: (effect) => onTarget('Replace', effect),
  write_document: (effect) => onTarget(WRITES[String(effect.operation)] ?? effect.action, effect),
  change_classification: (effect) => (
    <>
      {onTarget('Classify', effect)} as <b>{levelOf(effect.after)}</b>
    </>
  ),
}

/**
 * An action without an entry is still shown, under its raw name and with its destination if it has
 * one, so a new kind of effect never disappears from the list.
 */
function titleOf(effect: KnowledgeEffect): ReactNode {
  const title = TITLES[effect.action]
  if (title) return title(effect)
  return effect.destination_path ? onTarget(effect.action, effect) : <b>{effect.action}</b>
}

/** One effect of a plan: what it does, how a text changes, and its whole record. */
export function EffectItem({ effect }: { effect: KnowledgeEffect }) {
  // For text effects, before and after leave the record because the diff shows them. The diff
  // turns a before of null into an empty text, so null is put back into the record to keep the two
  // apart. Other effects keep their whole record.
  const { before, after, ...rest } = effect
  const isText = effect.action === 'write_document' || effect.action === 'replace_document'
  // A missing text is another one than an empty text.
  const record = before === null ? { ...rest, before } : rest
  return (
    <li>
      <h4 className="effect-title">{titleOf(effect)}</h4>
      {isText && <WholeTextDiff before={String(before ?? '')} after={String(after)} />}
      <ExactRecord record={isText ? record : effect} />
    </li>
  )
}
