/*
 * Plays an object store with signed addresses, in memory. `begin` makes a ticket under a random
 * signature, the PUT route checks a request against that ticket and records a digest, and `find`
 * shows whoever completes the upload what has arrived. All three work on the same object, so what
 * the route writes is visible through `find` at once.
 */
import { Hono } from 'hono'
import { createHash } from 'node:crypto'
import { HOUR, type DeploymentClock } from '../clock.ts'
import { faultGate, type Faults } from '../http/faults.ts'
import { recordRequests } from '../http/recordRequests.ts'
import type { Env } from '../http/routes.ts'
import type { Traffic } from '../http/traffic.ts'
import { newId, newSecret } from '../ids.ts'
import { pictureRoutes } from './pictures.ts'

/** What a client needs to put one object into storage. */
export interface StorageTicket {
  file_id: string
  upload_url: string
  method: 'PUT'
  headers: Record<string, string>
}

interface StoredObject {
  file_id: string
  /** Whoever began the upload; nobody else may complete it. */
  user_id: string
  filename: string
  size_bytes: number
  purpose: string
  /** Digest of what arrived; null until it has. */
  sha256: string | null
}

/** Object storage beside the deployment: another address, no bearer tokens, signed paths that run out. */
export interface ObjectStorage {
  app: Hono<Env>
  /** Set once the server listens. */
  origin: string
  begin(object: Omit<StoredObject, 'file_id' | 'sha256'>): StorageTicket
  find(fileId: string): StoredObject | undefined
}

/**
 * A ticket as it is kept here, with its object and its end; `begin` hands out the ticket without
 * these two.
 */
interface Signed extends StorageTicket {
  object: StoredObject
  expiresAt: number
}

export function createObjectStorage(
  clock: DeploymentClock,
  traffic: Traffic,
  faults: Faults,
): ObjectStorage {
  // Keyed by the signature in the address. Entries stay after they expire, so `find` still knows
  // the object then.
  const tickets = new Map<string, Signed>()
  const app = new Hono<Env>()
  // Stands before the routes, because Hono runs handlers in the order in which they were
  // registered.
  app.use(recordRequests(traffic), faultGate(faults, clock))

  pictureRoutes(app)
  app.put('/objects/:signature', async (context) => {
    const ticket = tickets.get(context.req.param('signature'))
    if (!ticket || ticket.expiresAt < clock.now()) return context.text('Expired signature', 403)
    const { headers, object } = ticket
    // Finds the first signed header that is missing or different; its name goes into the answer.
    const changed = Object.entries(headers).find(
      ([name, value]) => context.req.header(name) !== value,
    )
    if (changed || context.req.header('authorization')) {
      return context.text(`Signature does not match: ${changed?.[0] ?? 'authorization'}`, 403)
    }
    // Compares the announced length before reading the body. A missing header becomes NaN, which
    // equals no size and is refused too.
    if (Number(context.req.header('content-length')) !== object.size_bytes) {
      return context.text('Length does not match', 400)
    }
    if (object.sha256) return context.text('The object exists', 412)
    const digest = createHash('sha256')
    // Only the digest is kept, not the bytes. A request without a body gives the digest of
    // nothing.
    for await (const chunk of context.req.raw.body ?? []) digest.update(chunk)
    object.sha256 = digest.digest('hex')
    return context.body(null, 200)
  })

  const storage: ObjectStorage = {
    app,
    origin: '',
    begin(given) {
      const object = { ...given, file_id: newId(), sha256: null }
      const signature = newSecret()
      // The origin is read at this moment, so it has to be set before the first upload begins.
      const ticket: StorageTicket = {
        file_id: object.file_id,
        upload_url: `${storage.origin}/objects/${signature}`,
        method: 'PUT',
        headers: {
          'Content-Type': 'application/octet-stream',
          'If-None-Match': '*',
          'X-Object-Purpose': given.purpose,
        },
      }
      // An address is good for one hour by the deployment's clock, including the last millisecond.
      tickets.set(signature, { ...ticket, object, expiresAt: clock.now() + HOUR })
      return ticket
    },
    find: (fileId) => [...tickets.values()].find(({ file_id }) => file_id === fileId)?.object,
  }
  return storage
}
