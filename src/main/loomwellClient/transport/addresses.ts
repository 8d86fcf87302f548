import { apiBaseUrl, normalizeDeploymentBaseUrl } from '@shared/loomwellProtocol'
import { rethrowAsClientError } from './errors'

const asClient =
  (normalize: (input: string) => string) =>
  (input: string): string => {
    try {
      return normalize(input)
    } catch (failure) {
      return rethrowAsClientError(failure)
    }
  }

// The shared address and path rules, with their refusals as `LoomwellClientError`.
export const normalizeServerBaseUrl = asClient(normalizeDeploymentBaseUrl)
export const serverApiBaseUrl = asClient(apiBaseUrl)
