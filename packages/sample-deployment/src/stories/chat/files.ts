/*
 * Moves or deletes a file of the knowledge store and then shows the change in the conversation.
 * The store is changed first in both cases, so when that throws, no activity claims a change that
 * did not happen.
 */
import { nameOf } from '../../data/knowledge/nodes.ts'
import { moveNode, trashNode } from '../../data/knowledge/relocation.ts'
import { newId } from '../../ids.ts'
import type { ChatAgent } from './chatAgent.ts'

const changeOf = (path: string) => ({
  activity: 'file_change',
  type: 'document',
  path,
  filename: nameOf(path),
  operation_id: newId(),
})

/**
 * The activity takes both paths from the result of the move and not from the arguments. It stands
 * under the new path, while the message names the file as it was asked for.
 */
export async function moveFile(agent: ChatAgent, path: string, folder: string) {
  const { knowledge } = agent.world.data
  const { destinationPath, sourcePath } = moveNode(knowledge, path, folder, agent.user)
  await agent.call({
    ...changeOf(destinationPath),
    tool: 'movePath',
    action: 'moved',
    message: `Moved ${nameOf(path)}`,
    source_path: sourcePath,
    destination_path: destinationPath,
  })
}

/** Deletes a file, which the person can take back. */
export async function trashFile(agent: ChatAgent, path: string) {
  const { clock, data } = agent.world
  const { id } = trashNode(data.knowledge, path, agent.user, clock)
  await agent.call({
    ...changeOf(path),
    tool: 'deletePath',
    action: 'deleted',
    message: `Deleted ${nameOf(path)}`,
    trash_entry_id: id,
  })
}
