/*
 * Keeps the projects of each user in the shared chats.projects array: lists, adds, changes and
 * removes them. Changing and removing look the project up for the calling user first.
 * Conversations point to projects by id, so removing a project also has to clear those pointers.
 */
import { z } from 'zod'
import { isoTime } from '../../clock.ts'
import type { Project } from '../../data/chats.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'

/**
 * The owner's id stays inside; all answers about projects go through here.
 */
const projectRecord = ({ user_id: _owner, ...project }: Project) => project

/** The groups that a person sorts conversations into. */
export function projectRoutes({ signedIn }: Routes, { clock, data }: World) {
  const { chats } = data
  const now = () => isoTime(clock.now())

  signedIn.get('/chat-projects', {}, ({ user }) =>
    chats.projects.filter(({ user_id }) => user_id === user.id).map(projectRecord),
  )
  signedIn.post(
    '/chat-projects',
    { body: z.strictObject({ name: z.string().trim().min(1) }) },
    ({ body, user }) => {
      const times = { created_at: now(), updated_at: now() }
      const project = {
        id: newId(),
        user_id: user.id,
        name: body.name,
        instructions: null,
        ...times,
      }
      chats.projects.push(project)
      return projectRecord(project)
    },
  )
  const update = z.strictObject({
    name: z.string().trim().min(1).optional(),
    instructions: z.string().nullable().optional(),
  })
  signedIn.patch('/chat-projects/:projectId', { body: update }, ({ body, param, user }) => {
    const project = chats.project(param('projectId'), user)
    // Absent fields stay as they are, and null clears the instructions. The new time comes last
    // and is set even for an empty update.
    return projectRecord(Object.assign(project, body, { updated_at: now() }))
  })
  signedIn.delete('/chat-projects/:projectId', {}, ({ param, user }) => {
    const project = chats.project(param('projectId'), user)
    chats.projects.splice(chats.projects.indexOf(project), 1)
    // Conversations outlive their project: they become unfiled instead of pointing to an id that
    // no longer exists.
    for (const each of chats.conversations)
      if (each.project_id === project.id) each.project_id = null
  })
}
