import type { AgentCapabilities, AgentCapabilityGroup } from './agentRecords'

export type CapabilitySet = Required<AgentCapabilities>
/** What an agent may use or not; the number of its searches is no capability. */
export type CapabilityName = Exclude<keyof AgentCapabilities, 'max_web_searches'>

export const DEFAULT_CAPABILITIES: CapabilitySet = {
  loomwell: 'off',
  history: false,
  web_search: false,
  max_web_searches: 5,
  external_image_search: false,
  google: false,
  microsoft: false,
  pdf: false,
  notifications: false,
  schedules: false,
  analysis: false,
}

/** In the order in which they are listed. */
export const CAPABILITY_LABELS: Readonly<Record<CapabilityName, string>> = {
  loomwell: 'Loomwell',
  history: 'Conversation history',
  web_search: 'Web search',
  external_image_search: 'Image search',
  google: 'Google',
  microsoft: 'Microsoft',
  pdf: 'PDF tools',
  notifications: 'Notifications',
  schedules: 'Schedules',
  analysis: 'Analysis',
}

const isCapabilityName = (name: string): name is CapabilityName =>
  Object.hasOwn(CAPABILITY_LABELS, name)

export const CAPABILITY_NAMES: readonly CapabilityName[] =
  Object.keys(CAPABILITY_LABELS).filter(isCapabilityName)

/** The name of a group as deployments spell it in records: "Web-Search" is "web_search". */
export const normalizeCapabilityId = (id: string): string =>
  id.toLowerCase().replaceAll(/[-\s]/g, '_')

/** Which capability of an agent a group offers, also by a longer name; null for one that agents don't have. */
export function capabilityOfGroup({ id }: Pick<AgentCapabilityGroup, 'id'>): CapabilityName | null {
  const name = normalizeCapabilityId(id)
  if (isCapabilityName(name)) return name
  return CAPABILITY_NAMES.find((known) => name.includes(known)) ?? null
}
