/*
 * Supplies the list of models on offer: the built-in one, or one read from a file or over HTTP and
 * checked record by record.
 */
import { readFile } from 'node:fs/promises'
import { listOf } from '@shared/json/checks'
import { parseJson } from '@shared/json/records'
import { SpeechError } from '../protocol/speechError'
import { isModelRecord, type ModelRecord } from './modelRecord'
import { OFFERED_MODELS } from './offeredModels'

const isCatalog = listOf(isModelRecord)

/** The models on offer. `LOOMWELL_SPEECH_CATALOG` names another list, a file or an address. */
export async function readCatalog(place = process.env.LOOMWELL_SPEECH_CATALOG) {
  if (!place) return OFFERED_MODELS
  // A failed read or an unsuccessful answer becomes empty text, so callers meet the same 'catalog'
  // error as for a malformed list.
  const catalog = parseJson(await readText(place).catch(() => ''))
  if (isCatalog(catalog)) return catalog satisfies ModelRecord[]
  throw new SpeechError('The list of speech models cannot be read.', 'catalog')
}

async function readText(place: string): Promise<string> {
  if (!/^https?:/.test(place)) return readFile(place, 'utf8')
  const answer = await fetch(place)
  return answer.ok ? answer.text() : ''
}
