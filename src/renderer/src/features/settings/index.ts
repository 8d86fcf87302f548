export { CompanyRulesPanel } from './rules/rulePanels'
export { UserRulesPanel } from './rules/UserRulesPanel'
