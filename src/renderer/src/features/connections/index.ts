export {
  type PendingIntegrationClaim,
  PendingIntegrationClaimContext,
  usePendingIntegrationClaim,
} from './pendingIntegrationClaim'
