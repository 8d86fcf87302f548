/**
 * Runs the sample deployment as a program of its own.
 *   SAMPLE_PORT   the port, 8000 unless given; 0 takes a free one
 *   SAMPLE_PAGES  folder of the built user interface, served as a web page
 *   SAMPLE_NAME   what it calls itself, for trying several side by side
 *   SAMPLE_STATE  file that keeps sign-ins across a restart
 */
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { createSampleDeployment, SAMPLE_PASSWORD, type SampleDeployment } from './index.ts'
import { forgetfulStore, type Grant, type GrantStore } from './sessions.ts'

function fileStore(path: string): GrantStore {
  return {
    load() {
      try {
        const saved: { grants: Grant[] } = JSON.parse(readFileSync(path, 'utf8'))
        return saved.grants
      } catch {
        // The first start, or a file of another version: people sign in again.
        return []
      }
    },
    save(grants) {
      mkdirSync(dirname(path), { recursive: true })
      writeFileSync(`${path}.tmp`, JSON.stringify({ grants }), { mode: 0o600 })
      renameSync(`${path}.tmp`, path)
    },
  }
}

function endWith(message: string): never {
  console.error(message)
  process.exit(1)
}

// Whoever started it with a channel may be gone at any moment, even before it listens.
process.once('disconnect', () => process.exit())
if (process.connected === false) process.exit()

const { SAMPLE_NAME, SAMPLE_PAGES, SAMPLE_STATE } = process.env
const port = Number(process.env.SAMPLE_PORT || 8000)
if (!Number.isInteger(port) || port < 0 || port > 65_535) {
  endWith(`SAMPLE_PORT is "${process.env.SAMPLE_PORT}", which is no port.`)
}

function sayWhere({ data, settings, origin }: SampleDeployment) {
  console.log(
    [
      `${settings.name}, a sample deployment, listens at ${origin}`,
      ...data.people.map(({ full_name, email }) => `  ${email}  (${full_name})`),
      `Everyone's password is ${SAMPLE_PASSWORD}. E-mails arrive at ${origin}/_test/outbox`,
    ].join('\n'),
  )

  process.send?.({ origin }, undefined, undefined, () => {
    // Nobody waits for it any longer, and the end of the channel ends this program.
  })
}

createSampleDeployment({
  port,
  pages: SAMPLE_PAGES,
  ...(SAMPLE_NAME ? { name: SAMPLE_NAME } : {}),
  signIns: SAMPLE_STATE ? fileStore(SAMPLE_STATE) : forgetfulStore,
}).then(sayWhere, (error: NodeJS.ErrnoException) => {
  if (error.code === 'EADDRINUSE') {
    endWith(`Port ${port} is taken. Choose another one with SAMPLE_PORT.`)
  }
  if (error.code === 'EACCES') {
    endWith(`Port ${port} is reserved. Choose another one with SAMPLE_PORT.`)
  }
  throw error
})
