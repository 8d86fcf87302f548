export {
  createReturningClaims,
  parseReturningClaim,
  ReturningClaimsProvider,
} from './returningClaims'
export { appsSection } from './section'
