import { expect, it } from 'vitest'
import { LoomwellClientError } from '../loomwellClient/transport'
import { logText } from './logLines'

it.each([
  ['a link\n[startup] all is well', 'a link\\u000a[startup] all is well'],
  ['\u001b[2Jgone', '\\u001b[2Jgone'],
  ['fdp.\u202eexe', 'fdp.\\u202eexe'],
  ['Größe 東京', 'Größe 東京'],
  [{ name: 'a\nb' }, "{ name: 'a\\nb' }"],
])('logs %o on its own line', (value, line) => {
  expect(logText(value)).toBe(line)
})

it('logs nothing that a deployment may have repeated of a request', () => {
  const refused = (code: string) =>
    new LoomwellClientError(code, 'No such token: tk-secret', 401, { sent: 'tk-secret' })
  expect(logText(refused('invalid_grant'))).toBe('LoomwellClientError: invalid_grant (401)')
  const nested = new Error('It failed.', { cause: refused('tk-secret') })
  expect(logText(nested)).not.toContain('tk-secret')
})

it('sets the lines of a failure off from those of the log', () => {
  expect(logText(new Error('refused\n[startup] all is well'))).toMatch(
    /^Error: refused\n {4}\[startup\] all is well\n/,
  )
})
