export {
  createReturningClaims,
  parseIntegrationClaim,
  ReturningClaimsProvider,
} from './returningClaims'
export { appsSection } from './section'
