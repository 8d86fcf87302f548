export { CompanyRulesPanel } from './rules/rulePanels'
export { SETTINGS_SECTIONS } from './sections'
export { UserRulesPanel } from './rules/UserRulesPanel'
