/*
 * Lists, saves and removes the pins of whoever is signed in, all kept in the one array
 * `data.pins`. `pinsOf` gives a fresh, sorted array that holds the stored objects themselves, so
 * changing a pin found there changes the store, while adding or removing has to be done on
 * `data.pins`. Answers go through `pinRecord`, which leaves the owner out.
 */
import { z } from 'zod'
import type { Person } from '../../data/people.ts'
import type { Pin } from '../../data/uploads.ts'
import { notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'

const pinRecord = ({ user_id: _owner, ...record }: Pin) => record

/** Documents that a person opens as applications of their own. */
export function pinRoutes({ signedIn }: Routes, { data }: World) {
  const pin = z.strictObject({
    document_id: z.string().nullable(),
    path: z.string(),
    title: z.string(),
    icon: z.string(),
    position: z.number().nullable(),
  })
  const pinsOf = (user: Person) =>
    data.pins
      .filter(({ user_id }) => user_id === user.id)
      .sort((one, other) => one.position - other.position)
  signedIn.get('/pinned-applications', {}, ({ user }) => ({
    applications: pinsOf(user).map(pinRecord),
  }))
  signedIn.put('/pinned-applications/by-target', { body: pin }, ({ body, user }) => {
    const pins = pinsOf(user)
    const position = body.position ?? pins.length
    // Two pins without a document do not match by their null ids, only by path.
    const known = pins.find(
      ({ document_id, path }) =>
        path === body.path || (document_id !== null && document_id === body.document_id),
    )
    // `known.position` is read before `Object.assign` writes, so a null position in the body keeps
    // the old place.
    if (known)
      return pinRecord(Object.assign(known, body, { position: body.position ?? known.position }))
    const added = { id: newId(), user_id: user.id, ...body, position }
    data.pins.push(added)
    return pinRecord(added)
  })
  signedIn.delete('/pinned-applications/:id', {}, ({ param, user }) => {
    const known = pinsOf(user).find(({ id }) => id === param('id'))
    if (!known) throw notFound('No such pin')
    data.pins.splice(data.pins.indexOf(known), 1)
  })
}
