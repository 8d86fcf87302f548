import { isRecord } from '@shared/json/records'
import type { ChangeProposal } from './changeProposal'

export const AUTO_REVIEW_RULE_TOOL = 'proposeAutoReviewRule'

/** The rule exactly as it would be kept; null when the deployment does not vouch for it. */
export function exactRuleText({ preview_json: preview }: ChangeProposal): string | null {
  if (!isRecord(preview) || preview.exact !== true) return null
  return typeof preview.text === 'string' ? preview.text : null
}
