import type { KnowledgeFolder } from '@renderer/services/loomwell/knowledge/spaces'
import type { AgentNode } from '@renderer/services/loomwell/workflows/graph'

/** A Space as a step names it. */
export interface SpaceReference {
  id: string
  name: string
  /** The first segment of its paths. */
  root: string
}

const PERSONAL: SpaceReference = { id: '~', name: 'Personal', root: '~' }

export const spaceReferences = (folders: readonly KnowledgeFolder[]): SpaceReference[] => [
  PERSONAL,
  ...folders
    .filter(({ status }) => status !== 'trashed')
    .map(({ code, id, name }) => ({ id, name, root: code })),
]

/** What a step says of its Spaces. Older ones hold their ids and go on doing so. */
export interface StepSpaces {
  entries: readonly string[]
  areIds: boolean
}

export function stepSpacesOf({ agent: { scope } }: AgentNode): StepSpaces {
  const areIds = Boolean(scope?.space_ids && !scope.spaces)
  return { areIds, entries: (areIds ? scope?.space_ids : scope?.spaces) ?? [] }
}

export const withStepSpaces = (node: AgentNode, { areIds, entries }: StepSpaces): AgentNode => ({
  ...node,
  agent: {
    ...node.agent,
    scope: areIds ? { space_ids: [...entries] } : { spaces: [...entries] },
  },
})

/** The Space that an entry means. The Builder may have written its name, which has to be the only one. */
export function findSpace(
  entry: string,
  areIds: boolean,
  spaces: readonly SpaceReference[],
): SpaceReference | undefined {
  if (areIds) return spaces.find(({ id }) => id === entry)
  const byRoot = spaces.find(({ root }) => root === entry)
  const name = entry.toLowerCase()
  const [byName, ...others] = spaces.filter((space) => space.name.toLowerCase() === name)
  return byRoot ?? (others.length === 0 ? byName : undefined)
}

export const referenceTo = ({ id, root }: SpaceReference, areIds: boolean): string =>
  areIds ? id : root

/** With its root where another Space has the same name. */
export function spaceLabel(space: SpaceReference, spaces: readonly SpaceReference[]): string {
  const isShared = spaces.filter(({ name }) => name === space.name).length > 1
  return isShared ? `${space.name} (${space.root})` : space.name
}
