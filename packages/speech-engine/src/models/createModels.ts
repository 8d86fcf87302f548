/*
 * Keeps speech models as folders on disk, one for each id, and decides which of them can be used.
 * A download fetches the files one after another, loads the model as a trial and only then writes
 * model.json, so that record marks a finished model for the listing and for filesOf alike. Running
 * downloads live in a map in memory, through which callers join, watch or abort them. The system's
 * own model is handled apart, since it has no folder here and cannot be removed.
 */
import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { parseJson } from '@shared/json/records'
import type { SpeechModelState } from '@shared/speechProtocol'
import type { Clock } from '@shared/time/clock'
import type { Emit } from '../protocol/serve'
import { SpeechError } from '../protocol/speechError'
import { createRecogniser, type ModelFiles } from '../recogniser'
import { readCatalog } from './catalog'
import { downloadFile, sizeOf } from './download'
import { isModelRecord, type ModelRecord } from './modelRecord'
import {
  isSystemModelInstalled,
  SYSTEM_MODEL,
  systemModelFiles,
  systemModelState,
} from './systemModel'

const PROGRESS_MS = 200

/** The speech models of this machine, and those that could be. */
export interface Models {
  list(): Promise<SpeechModelState[]>
  /** Resolves when the model can be used. Asking again joins the download. */
  download(id: string, door: string): Promise<void>
  /** Ends a download, too. */
  remove(id: string): Promise<void>
  /** The files of a model that can be used; without an id, of the best one. */
  filesOf(id: string | null): Promise<{ id: string; files: ModelFiles }>
}

/**
 * Stays in the map from the start of a download until it settles: stateOf reads the progress,
 * later callers wait for done, and remove aborts through end.
 */
interface Download {
  progress: number
  done: Promise<void>
  end: AbortController
}

export function createModels(directory: string, emit: Emit, clock: Clock): Models {
  const downloads = new Map<string, Download>()
  const folderOf = (id: string) => join(directory, id)
  const totalOf = ({ files }: ModelRecord) => files.reduce((sum, { bytes }) => sum + bytes, 0)

  /** The record that was written when the download was complete. */
  async function installed(id: string): Promise<ModelRecord | null> {
    const text = await readFile(join(folderOf(id), 'model.json'), 'utf8').catch(() => '')
    const record = parseJson(text)
    return isModelRecord(record) ? record : null
  }

  // Compares sizes only, against the record on disk, whose byte counts were measured after the
  // download. A missing file has size 0 and fails, because a record needs at least 1 byte for each
  // file.
  async function isWhole({ id, files }: ModelRecord) {
    const sizes = await Promise.all(files.map(({ name }) => sizeOf(join(folderOf(id), name))))
    return files.every(({ bytes }, index) => sizes[index] === bytes)
  }

  async function stateOf(offered: ModelRecord): Promise<SpeechModelState> {
    const { id, label, sublabel } = offered
    const own = await installed(id)
    const download = downloads.get(id)
    const about = { id, label, sublabel, totalBytes: totalOf(own ?? offered) }
    if (download) return { ...about, state: 'downloading', progress: download.progress }
    if (!own) return { ...about, state: 'not-downloaded', progress: 0 }
    return (await isWhole(own))
      ? { ...about, state: 'ready', progress: 1 }
      : { ...about, state: 'corrupt', progress: 0 }
  }

  /** Models that were downloaded once, also when the list of offers cannot be reached. */
  async function allInstalled(): Promise<ModelRecord[]> {
    // A directory that does not exist yet counts as empty, and entries without a valid model.json
    // drop out below.
    const ids = await readdir(directory).catch(() => [])
    return (await Promise.all(ids.map(installed))).filter((record) => record !== null)
  }

  /** Everything that is on offer or here. */
  async function known(): Promise<ModelRecord[]> {
    const offered = await readCatalog().catch(() => [])
    // Where an id is both offered and installed, the offer wins here; stateOf reads the installed
    // record again for the size.
    const others = (await allInstalled()).filter(
      ({ id }) => !offered.some((each) => each.id === id),
    )
    return [...offered, ...others]
  }

  async function find(id: string): Promise<ModelRecord> {
    const record = (await known()).find((each) => each.id === id)
    if (record) return record
    throw new SpeechError('There is no such speech model.', 'unknown-model')
  }

  const modelFiles = ({ id, kind, files }: ModelRecord): ModelFiles => ({
    kind,
    paths: Object.fromEntries(files.map(({ role, name }) => [role, join(folderOf(id), name)])),
  })

  async function fetchModel(record: ModelRecord, download: Download, door: string) {
    const { id } = record
    const folder = folderOf(id)
    const arrived = new Map<string, number>()
    // Lets the first report through, whatever the clock says.
    let toldAt = -Infinity
    const tell = (overallProgress: number) => {
      download.progress = overallProgress
      emit('download-progress', { modelId: id, overallProgress })
    }
    // A model that was whole once and is asked for again is damaged.
    if (await installed(id)) await rm(folder, { recursive: true, force: true })
    // A folder without a valid model.json is left as it was, so downloadFile can keep files that
    // are complete and resume a part from an earlier attempt.
    await mkdir(folder, { recursive: true })
    const files = []
    for (const file of record.files) {
      const source = { ...file, url: door + file.url }
      const sum = await downloadFile(source, join(folder, file.name), {
        clock,
        signal: download.end.signal,
        onBytes(bytes) {
          // Offered sizes are rounded, so a file may turn out larger than stated; the cap keeps it
          // from counting for more than its share.
          arrived.set(file.name, Math.min(bytes, file.bytes))
          if (clock.monotonic() - toldAt < PROGRESS_MS) return
          toldAt = clock.monotonic()
          // With files of 14, 50, 122, 100 and 1 MB, the first complete and 25 MB of the second
          // here, this is 39 of 287 MB, about 0.14.
          const sofar = [...arrived.values()].reduce((total, each) => total + each, 0)
          // Complete is what has been tried.
          tell(Math.min(0.99, sofar / totalOf(record)))
        },
      })
      // A file that was already in place returns without calling onBytes, so it is counted here.
      arrived.set(file.name, file.bytes)
      // The measured sum and size replace the offered ones. With the rounded size, isWhole would
      // call a good model corrupt.
      files.push({ ...file, ...sum })
    }
    const own = { ...record, files }
    try {
      await tryOut(modelFiles(own), clock)
    } catch (error) {
      // Files that do not load are cleared away, or the next attempt would find them in place and
      // skip fetching them.
      await rm(folder, { recursive: true, force: true })
      throw error
    }
    // The trial load does not watch the signal, so a removal during it is noticed here, before the
    // record makes the model count as installed.
    download.end.signal.throwIfAborted()
    await writeFile(join(folder, 'model.json.part'), JSON.stringify(own, null, 2))
    // Renaming puts the record in place in one step, so nobody reads it half written.
    await rename(join(folder, 'model.json.part'), join(folder, 'model.json'))
    // Left to the caller, so that complete is told only once the download is out of the map; a
    // listing made on that event then no longer says 'downloading'.
    return () => tell(1)
  }

  return {
    async list() {
      return [...(await Promise.all((await known()).map(stateOf))), systemModelState()]
    },

    async download(id, door) {
      if (id === SYSTEM_MODEL && isSystemModelInstalled()) return
      const record = await find(id)
      // Nothing is awaited between this look and the set below, so two requests at once cannot
      // both start a download.
      const running = downloads.get(id)
      if (running) return running.done
      const download: Download = {
        progress: 0,
        done: Promise.resolve(),
        end: new AbortController(),
      }
      downloads.set(id, download)
      download.done = fetchModel(record, download, door)
        .finally(() => downloads.delete(id))
        .then((tellDone) => tellDone())
      return download.done
    },

    async remove(id) {
      if (id === SYSTEM_MODEL) {
        throw new SpeechError('This model belongs to the system.', 'system-model')
      }
      await find(id)
      const download = downloads.get(id)
      download?.end.abort(new SpeechError('The download was cancelled.', 'cancelled'))
      // Waits until the download has let go of the folder; otherwise it could still be writing
      // files while they are deleted.
      await download?.done.catch(() => undefined)
      await rm(folderOf(id), { recursive: true, force: true })
    },

    // Damaged models are passed over. With null, a whole downloaded model comes before the
    // system's, which serves only when there is none.
    async filesOf(id) {
      for (const own of await allInstalled()) {
        if ((id === null || own.id === id) && (await isWhole(own))) {
          return { id: own.id, files: modelFiles(own) }
        }
      }
      if ((id === null || id === SYSTEM_MODEL) && isSystemModelInstalled()) {
        return { id: SYSTEM_MODEL, files: systemModelFiles }
      }
      throw new SpeechError('Download a speech model in the settings first.', 'no-model')
    },
  }
}

/** What arrived is usable only if it loads. */
async function tryOut(files: ModelFiles, clock: Clock) {
  const recogniser = createRecogniser(files, clock)
  try {
    await recogniser.load()
  } finally {
    // Closes the recogniser after a failed load, too; it was made for this trial alone.
    recogniser.close()
  }
}
