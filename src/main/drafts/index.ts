import { createKeptDrafts, type KeptDrafts } from '@shared/drafts/createKeptDrafts'
import type { Clock } from '@shared/time/clock'
import { readJsonFile, writeJsonFile } from '../files/jsonFile'

export const DRAFTS_FILE = 'drafts.json'

/** What people have begun to write lies on the disk until it is sent. */
export const createDrafts = ({ path, clock }: { path: string; clock: Clock }): KeptDrafts =>
  createKeptDrafts(
    { read: () => readJsonFile(path), write: (drafts) => writeJsonFile(path, drafts) },
    clock,
  )
