/*
 * Puts statuses, issue counts and failures of the older workflow screens into words. The wording
 * for a linked run builds on the one for workflows, which builds on the one for deployments.
 */
import { counted } from '@shared/text/counted'
import {
  formatLoomwellError,
  isNotFound,
  isNotOffered,
} from '@renderer/services/loomwell/transport'
import { wordDeploymentFailure } from '@renderer/services/saving/useDeploymentSaving'

/** What people read for the status of a workflow: here "live" and "paused" have names of their own. */
export const LEGACY_STATUS: Readonly<Record<string, string>> = {
  draft: 'Draft',
  live: 'Live',
  paused: 'Paused',
  completed: 'Completed',
  archived: 'Archived',
}

export function issueSummary({ length }: readonly unknown[]): string {
  if (length === 0) return 'No validation issues'
  return counted(length, 'validation issue')
}

export function wordLegacyFailure(failure: unknown): string {
  const text = wordDeploymentFailure(failure)
  // The worded text is searched as well, for failures that isNotOffered does not recognise.
  return isNotOffered(failure) || /404|not found/i.test(text)
    ? 'Workflows are not available on this Hollin server yet.'
    : text
}

const NO_SUCH_RUN = 'This Workflow Run could not be found or is not accessible to this account.'

/**
 * A missing run is told apart first, since wordLegacyFailure could turn "not found" into a message
 * about the whole server.
 */
export const wordLinkFailure = (failure: unknown): string =>
  isNotFound(failure) ? NO_SUCH_RUN : `Could not open Workflow Run: ${wordLegacyFailure(failure)}`

export const wordRunFailure = (failure: unknown): string =>
  isNotFound(failure) ? NO_SUCH_RUN : formatLoomwellError(failure)
