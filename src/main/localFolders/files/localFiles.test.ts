/*
 * Runs the file operations against real directories and then looks at the disk. Each test gets a
 * fresh base with a folder named in, which is opened, and a neighbour named out, which paths must
 * not reach. Refusals are compared by code, while changes are checked with synchronous calls that
 * bypass the tested object. Afterwards the handles are closed before the tree is deleted.
 */
import { execFileSync } from 'node:child_process'
import {
  linkSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { openLocalFiles, sha256, type LocalFiles } from '.'

let base: string
let files: LocalFiles
const inside = (name: string) => join(base, 'in', name)
const outside = (name: string) => join(base, 'out', name)
/**
 * Success becomes 'done', so an operation that wrongly goes through shows up as a plain mismatch.
 */
const codeOf = (operation: Promise<unknown>) =>
  operation.then(
    () => 'done',
    (error) => error.code,
  )

describe.runIf(process.platform === 'linux')('files of a connected folder', () => {
  beforeEach(async () => {
    base = mkdtempSync(join(tmpdir(), 'local-files-'))
    for (const path of ['in/sub', 'out']) mkdirSync(join(base, path), { recursive: true })
    writeFileSync(inside('text'), 'inside')
    writeFileSync(outside('text'), 'SECRET')
    files = await openLocalFiles(join(base, 'in'))
  })
  afterEach(async () => {
    await files.close()
    rmSync(base, { recursive: true, force: true })
  })

  it('refuses ways out, links, hard links and pipes', async () => {
    symlinkSync(outside('text'), inside('link'))
    symlinkSync(inside('sub'), inside('linked'))
    // The second name lies outside, so removing unfinished files in here cannot bring the link
    // count of 2 back to 1.
    linkSync(outside('text'), inside('hard'))
    // Nobody writes to this pipe. Opening it returns at once because of O_NONBLOCK, and its type
    // is refused afterwards.
    execFileSync('mkfifo', [inside('pipe')])
    // '/tmp' is not below the root, '/tmp/' leaves one empty name, and '/tmpfile' lacks the slash
    // after the root. The 300 characters pass the parser's limit of 4096; the file system refuses
    // them with ENAMETOOLONG.
    const refusals: [path: unknown, code: string][] = [
      ...['../out/text', 'sub/../text', 'sub//text', 'sub/', './text', '', 7].map(
        (path): [unknown, string] => [path, 'invalid_path'],
      ),
      ...[
        'notes.',
        'notes ',
        'con',
        'Aux.txt',
        'lpt9.log',
        'a\\b',
        'a\u200bb',
        'e\u0301',
        '\ud800',
      ].map((path): [string, string] => [path, 'invalid_path']),
      ...['/etc/hosts', '/tmp', '/tmp/', '/tmpfile'].map((path): [string, string] => [
        path,
        'invalid_path',
      ]),
      ['link', 'symlink_not_allowed'],
      ['linked/text', 'symlink_not_allowed'],
      ['hard', 'hard_link_not_allowed'],
      ['pipe', 'not_regular_file'],
      ['sub', 'not_regular_file'],
      ['text/x', 'not_directory'],
      ['none', 'file_not_found'],
      ['x'.repeat(300), 'invalid_path'],
    ]
    for (const [path, code] of refusals)
      expect([path, await codeOf(files.read(path))]).toEqual([path, code])
    expect(await codeOf(files.write('none/new', 'x'))).toBe('file_not_found')
    symlinkSync(outside('none'), inside('dangling'))
    // lstat sees the link itself, so the name counts as taken although its target does not exist.
    expect(await codeOf(files.write('dangling', 'x'))).toBe('destination_exists')
    for (const name of ['..notes', '.gitignore'])
      expect(await codeOf(files.write(name, 'x'))).toBe('done')
  })

  it('works in the folder that was connected, not in one that took its place', async () => {
    renameSync(inside(''), join(base, 'moved'))
    mkdirSync(inside(''))
    expect(await files.isStillThere()).toBe(false)
    expect(await codeOf(files.write('new', 'x'))).toBe('file_not_found')
    expect(await codeOf(files.useRoot(async () => {}))).toBe('file_not_found')
    expect(readdirSync(join(base, 'moved')).sort()).toEqual(['sub', 'text'])
    await files.close()
    // The folder is still displaced, yet being closed is what gets reported. afterEach then calls
    // close a second time, which has to be harmless.
    expect(await codeOf(files.write('new', 'x'))).toBe('local_host_unavailable')
  })

  it('replaces one exact text and keeps permissions and the byte-order mark', async () => {
    writeFileSync(inside('run.sh'), '\ufeffecho one\necho two\n', { mode: 0o755 })
    const digest = sha256(readFileSync(inside('run.sh')))
    const edit = (oldText: string, expected?: string) =>
      codeOf(files.edit('run.sh', { oldText, newText: '', expected }))
    expect(await edit('echo')).toBe('replacement_not_unique')
    expect(await edit('ONE')).toBe('replacement_not_found')
    // The form of the digest is checked before the file is opened, so upper-case hex gives
    // invalid_edit and not stale_content.
    expect(await edit('one', digest.toUpperCase())).toBe('invalid_edit')
    expect(await edit('one', sha256('other'))).toBe('stale_content')
    const changed = await files.edit('run.sh', { oldText: 'one', newText: '1', expected: digest })
    const bytes = readFileSync(inside('run.sh'))
    expect(String(bytes)).toBe('\ufeffecho 1\necho two\n')
    // Bytes, not characters: 3 for the mark, 7 and 9 for the lines make 19, where the string has
    // 17 characters.
    expect(changed).toEqual({ path: 'run.sh', sha256: sha256(bytes), bytes: bytes.length })
    expect(lstatSync(inside('run.sh')).mode & 0o777).toBe(0o755)
    // 'aa' stands at 0 and at 1. A search that went on behind the first match would miss the
    // second.
    writeFileSync(inside('aaa'), 'aaa')
    expect(await codeOf(files.edit('aaa', { oldText: 'aa', newText: '' }))).toBe(
      'replacement_not_unique',
    )
  })

  it('creates and deletes only what was meant', async () => {
    expect(await files.write('sub/new.md', '')).toMatchObject({ bytes: 0 })
    expect(lstatSync(inside('sub/new.md')).mode & 0o777).toBe(0o600)
    expect(await codeOf(files.write('text', 'x'))).toBe('destination_exists')
    // The name nul would be refused, too, but write looks at the content before the path.
    expect(await codeOf(files.write('nul', 'a\0'))).toBe('invalid_content')
    expect(await codeOf(files.delete('text', sha256('other')))).toBe('stale_content')
    expect(await codeOf(files.delete('sub', sha256('')))).toBe('not_regular_file')
    await files.delete('text', sha256('inside'))
    expect(readdirSync(inside(''))).toEqual(['sub'])
  })

  it('leaves nothing of a copy that is too large, not the announced one, or cancelled', async () => {
    const content = [Buffer.from('Hello '), Buffer.from('world')]
    const copy = { sha256: sha256('Hello world'), maxBytes: 11 }
    expect(await codeOf(files.copyIn('a', content, { ...copy, maxBytes: 10 }))).toBe(
      'content_too_large',
    )
    expect(await codeOf(files.copyIn('a', content, { ...copy, sha256: sha256('x') }))).toBe(
      'stale_source',
    )
    const signal = AbortSignal.abort()
    expect(await codeOf(files.copyIn('a', content, { ...copy, signal }))).toBe('operation_failed')
    expect(readdirSync(inside('')).sort()).toEqual(['sub', 'text'])
    expect(await files.copyIn('a', content, copy)).toEqual({
      path: 'a',
      sha256: copy.sha256,
      bytes: 11,
    })

    const staged = await files.stage('a', copy)
    // This rewrites the same file in place, so the staged bytes survive only as a separate copy.
    writeFileSync(inside('a'), 'changed')
    const sent: Uint8Array[] = []
    for await (const chunk of staged.content) sent.push(chunk)
    await staged.discard()
    expect(String(Buffer.concat(sent))).toBe('Hello world')
    expect(await codeOf(files.stage('a', copy))).toBe('stale_source')
  })

  it('clears what a killed run left, and reads a file that still has its temporary name', async () => {
    const left = inside('.loomwell-00000000-0000-4000-8000-000000000000.tmp')
    // A run killed between link and unlink leaves a file with both names, as here.
    linkSync(inside('text'), left)
    expect(String((await files.read('text')).bytes)).toBe('inside')
    // The read has removed the second name, so this creates a new file and does not overwrite
    // text.
    writeFileSync(left, '')
    // Clearing spares temporary files younger than this process, hence the old date.
    execFileSync('touch', ['-d', '2001-01-01', left])
    await files.write('new', 'new')
    expect(readdirSync(inside('')).sort()).toEqual(['new', 'sub', 'text'])
  })

  it('reads pages of lines', async () => {
    const page = async (text: string | Buffer, offset?: number, limit?: unknown) => {
      writeFileSync(inside('page'), text)
      return files.readPage('page', { offset, limit }).then(
        ({ content, has_more, next_offset }) => [content, has_more, next_offset],
        (error) => error.code,
      )
    }
    // Lines of 100 bytes: 80 of them fill the 8000 bytes of a page, so the next one is 81.
    const long = `${'x'.repeat(99)}\n`.repeat(200)
    // With offset 2 and limit 1, meeting c after b shows that there is more, and 2 + 1 gives 3.
    // Bytes behind the page are not decoded, so 0xff matters only when its own line is asked for.
    const cases: [...Parameters<typeof page>, unknown][] = [
      ['a\nb\nc\n', 2, 1, ['b\n', true, 3]],
      ['a\nb\nc\n', 3, 5, ['c\n', false, null]],
      ['a\nb\nc', 3, 5, ['c', false, null]],
      ['a\nb\nc', 10, 5, ['', false, null]],
      ['', undefined, undefined, ['', false, null]],
      ['a', 0, 5, 'invalid_read_range'],
      ['a', 1, '2', 'invalid_read_range'],
      ['a', 1, 2001, 'invalid_read_range'],
      [long, 1, 200, [long.slice(0, 8000), true, 81]],
      ['x'.repeat(9000), 1, 1, 'line_too_large_use_bounded_shell'],
      [`ok\n${'x'.repeat(9000)}`, 1, 5, ['ok\n', true, 2]],
      [Buffer.from([0x61, 0x0a, 0xff]), 1, 1, ['a\n', true, 2]],
      [Buffer.from([0x61, 0x0a, 0xff]), 2, 1, 'not_utf8'],
      ['a\0', 1, 1, 'not_text'],
    ]
    for (const [text, offset, limit, expected] of cases) {
      expect(await page(text, offset, limit)).toEqual(expected)
    }
    const scanned = 16 * 1024 ** 2
    const lines = Buffer.alloc(scanned, `${'x'.repeat(1023)}\n`)
    expect(await page(lines, 16_384, 5)).toEqual([`${'x'.repeat(1023)}\n`, false, null])
    const more = Buffer.concat([lines, Buffer.from('end')])
    expect(await page(more, 1, 1)).toEqual([`${'x'.repeat(1023)}\n`, true, 2])
    expect(await page(more, 16_385, 1)).toBe('read_scan_limit_use_bounded_shell')
  })
})
