/*
 * Checks which files selectFiles keeps within the limits of one batch, and what it says about the
 * others.
 */
import { expect, it } from 'vitest'
import { MAX_BATCH_BYTES, MAX_FILE_BYTES, selectFiles } from './fileSelection'

const MIB = 1024 ** 2
/**
 * Only a name and a size, so that large files cost no memory.
 */
const file = (size: number, name = 'a.md') => ({ name, size }) as File
const many = (count: number, size = 1) => Array.from({ length: count }, () => file(size))

// In the third case five files of 9 MiB make 45. The sixth would make 54 and is left out, but the
// 4 MiB file after it still fits at 49, so six are kept.
it.each([
  [many(30), 25, 'Only the first 25 files were added (5 more were skipped).'],
  [many(26), 25, 'Only the first 25 files were added (1 more was skipped).'],
  [
    [...many(5, 9 * MIB), file(9 * MIB, 'six.md'), file(4 * MIB)],
    6,
    '6 files were added — this batch is capped at 50 MiB total (1 more file left out: "six.md").',
  ],
  [
    many(30, 9 * MIB),
    5,
    '5 of 30 files were added — this batch is capped at 25 files and 50 MiB total.',
  ],
  [many(5, MAX_FILE_BYTES), 5, ''],
  [
    many(2, MAX_FILE_BYTES + 1),
    0,
    'None of the selected files could be added — see the skipped list below for why.',
  ],
  [[], 0, ''],
])('says what of a selection one batch can hold (%#)', (selected, kept, notice) => {
  const selection = selectFiles(selected)
  expect([selection.files.length, selection.notice]).toEqual([kept, notice])
  const total = selection.files.reduce((sum, { size }) => sum + size, 0)
  expect(total).toBeLessThanOrEqual(MAX_BATCH_BYTES)
})

// One byte over is refused, while files of exactly the limit are accepted above.
it('says why a file is too large', () =>
  expect(selectFiles(many(1, MAX_FILE_BYTES + 1)).oversized).toEqual([
    { name: 'a.md', reason: 'This file is 10 MiB — the limit is 10 MiB.' },
  ]))
