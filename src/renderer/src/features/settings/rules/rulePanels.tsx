/*
 * Binds the rule list to a fixed scope for each panel.
 */
import { AutoReviewRules } from './AutoReviewRules'

export const MyRulesPanel = () => <AutoReviewRules isFirst scope="mine" />
export const CompanyRulesPanel = () => <AutoReviewRules isFirst scope="company" />
