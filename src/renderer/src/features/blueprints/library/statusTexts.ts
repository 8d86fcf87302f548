/*
 * Turns a blueprint status into the words that people read: a title with an explanation, and the
 * label of the install button. Both functions ask `isBlind` before they look at the state, so that
 * title and button agree when a deployment is available but shows no files.
 */
import type {
  BlueprintState,
  BlueprintStatus,
} from '@renderer/services/loomwell/blueprints/blueprintStatus'

interface StatusText {
  title: string
  text: string
}

/**
 * The `Record` over `BlueprintState` makes the compiler demand an entry for each state, so a new
 * one cannot go without words.
 */
const TEXTS: Record<BlueprintState, StatusText> = {
  not_installed: {
    title: 'Blueprints are not installed',
    text: 'Ask a Deployment admin to install the Blueprints Workspace App in Admin → Workspace Apps.',
  },
  disabled: {
    title: 'Blueprints are disabled',
    text: 'Ask a Deployment admin to enable the Blueprints Workspace App before installing a Blueprint.',
  },
  key_required: {
    title: 'Blueprints needs a Customer API key',
    text: 'Ask a Deployment admin to add a Customer API key before installing a Blueprint.',
  },
  authorization_required: {
    title: 'Blueprint Repository authorization failed',
    text: 'The stored Customer API key was rejected. A Deployment admin can replace it in Admin → Workspace Apps.',
  },
  unreachable: {
    title: 'Blueprint Repository is unreachable',
    text: 'The catalogue could not be reached. Retry without changing the rest of your workspace.',
  },
  browse_only: {
    title: 'Blueprints can be browsed',
    text: 'This Deployment can browse the catalogue, but installation needs a newer Loomwell capability.',
  },
  available: {
    title: 'Blueprints are ready to install',
    text: 'Choose a Blueprint, then choose where to install it.',
  },
}

/** The deployment could install, but shows nobody what. */
const isBlind = ({ showsFiles, state }: BlueprintStatus) => state === 'available' && !showsFiles

/**
 * With state 'available' and `showsFiles` false, the title comes from `browse_only` and the text
 * is its own.
 */
export const statusText = (status: BlueprintStatus): StatusText =>
  isBlind(status)
    ? {
        title: TEXTS.browse_only.title,
        text: 'Installation requires a newer Hollin version that supports full source review.',
      }
    : TEXTS[status.state]

export function installLabel(status: BlueprintStatus): string {
  // Has to come first: the next line sees only 'available' and would offer the install.
  if (isBlind(status)) return 'Installation requires newer Hollin'
  return status.state === 'available' ? 'Install this Blueprint' : 'Installation unavailable'
}
