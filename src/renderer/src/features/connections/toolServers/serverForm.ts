import { uniqueId } from '@shared/ids/uniqueId'
import { having, listOf, text } from '@shared/json/checks'
import type {
  McpConnection,
  McpConnectionChange,
} from '@renderer/services/loomwell/integrations/integrationRecords'

export const TRANSPORTS = ['streamable_http', 'sse'] as const

/** One header, or one that takes its value from an environment variable. */
export interface SecretRow {
  id: string
  key: string
  value: string
}

export interface ServerForm {
  label: string
  transport: string
  url: string
  bearerTokenEnvVar: string
  /** Without a value, a header keeps the stored one. Nobody gets that to see. */
  headers: SecretRow[]
  headerEnv: SecretRow[]
}

const isRow = having({ id: text, key: text, value: text })
export const isServerForm = having({
  label: text,
  transport: text,
  url: text,
  bearerTokenEnvVar: text,
  headers: listOf(isRow),
  headerEnv: listOf(isRow),
})

export const emptyRow = (): SecretRow => ({ id: uniqueId(), key: '', value: '' })

/** There is always a row to write in. */
export const orEmptyRow = (rows: SecretRow[]): SecretRow[] =>
  rows.length > 0 ? rows : [emptyRow()]

export function formOf(server: McpConnection | null): ServerForm {
  const { label = '', url, bearer_token_env_var, header_keys, header_env } = server ?? {}
  return {
    label,
    transport: server?.transport ?? 'streamable_http',
    url: url ?? '',
    bearerTokenEnvVar: bearer_token_env_var ?? '',
    headers: orEmptyRow((header_keys ?? []).map((key) => ({ ...emptyRow(), key }))),
    headerEnv: orEmptyRow(
      Object.entries(header_env ?? {}).map(([key, name]) => ({
        ...emptyRow(),
        key,
        value: String(name),
      })),
    ),
  }
}

/** What may lie on the disk until the form is saved. */
export const withoutSecrets = (form: ServerForm): ServerForm => ({
  ...form,
  headers: form.headers.map((row) => ({ ...row, value: '' })),
})

/** Header names are the same in capital letters. */
const nameOf = (key: string) => key.trim().toLowerCase()
export const isStored = (server: McpConnection | null, { key }: SecretRow): boolean =>
  (server?.header_keys ?? []).some((stored) => nameOf(stored) === nameOf(key))

/** What has to be corrected before anything is sent. */
export class FormProblem extends Error {}

/** The rows that are filled in, each under a name of its own. */
function filledRows(rows: readonly SecretRow[], listName: string): SecretRow[] {
  const filled = rows.filter(({ key, value }) => key.trim() || value)
  const names = new Set<string>()
  for (const { key } of filled) {
    const name = nameOf(key)
    if (!name) throw new FormProblem(`${listName} keys cannot be blank.`)
    if (names.has(name))
      throw new FormProblem(`${listName} contains a duplicate key: ${key.trim()}.`)
    names.add(name)
  }
  return filled
}

function mappingOf(rows: readonly SecretRow[]): Record<string, string> | null {
  const without = rows.find(({ value }) => !value)
  if (without) throw new FormProblem(`Enter a value for ${without.key.trim()}.`)
  return rows.length > 0
    ? Object.fromEntries(rows.map(({ key, value }) => [key.trim(), value]))
    : null
}

export interface ServerChange {
  payload: McpConnectionChange
  /** The stored headers have to go first: deployments may add the new ones to them. */
  clearsHeaders: boolean
  /** The names of the headers that there will be. */
  headerNames: string[]
}

/** What is sent to store the form. Headers that nobody has touched are not among it. */
export function changeOf(form: ServerForm, server: McpConnection | null): ServerChange {
  const headers = filledRows(form.headers, 'Headers')
  const kept = headers.filter((row) => !row.value && isStored(server, row))
  const given = headers.filter((row) => !kept.includes(row))
  const removed = (server?.header_keys ?? []).filter(
    (stored) => !headers.some(({ key }) => nameOf(key) === nameOf(stored)),
  )
  const newHeaders = mappingOf(given)
  if (removed.length > 0 && kept.length > 0) {
    const names = kept.map(({ key }) => key.trim()).join(', ')
    throw new FormProblem(
      `Stored headers can only be removed together. Enter the value of ${names} again to keep it.`,
    )
  }
  const areHeadersLeftAlone = server !== null && given.length === 0 && removed.length === 0
  return {
    payload: {
      label: form.label.trim(),
      transport: form.transport,
      url: form.url.trim(),
      bearer_token_env_var: form.bearerTokenEnvVar.trim() || null,
      ...(!areHeadersLeftAlone && { headers: newHeaders }),
      header_env: mappingOf(filledRows(form.headerEnv, 'Header environment variables')),
      enabled: server?.enabled ?? true,
    },
    clearsHeaders: removed.length > 0 && given.length > 0,
    headerNames: headers.map(({ key }) => key.trim()),
  }
}

/** Says which headers the deployment has not stored as they were asked for; null when all is well. */
export function headerDifference(
  headerNames: readonly string[],
  { header_keys }: McpConnection,
): string | null {
  const stored = (header_keys ?? []).map(nameOf)
  const wanted = headerNames.map(nameOf)
  const lost = headerNames.filter((name) => !stored.includes(nameOf(name)))
  const left = (header_keys ?? []).filter((name) => !wanted.includes(nameOf(name)))
  if (lost.length > 0)
    return `Saved, but no value is stored for ${lost.join(', ')} any more. Enter it again.`
  return left.length > 0 ? `Saved, but ${left.join(', ')} is still stored and sent.` : null
}
