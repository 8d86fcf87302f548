/*
 * Gives components the access API by handing its factory to `useClient`.
 */
import { type AccessApi, createAccessApi } from '@renderer/services/loomwell/access/accessApi'
import { useClient } from '../useClient'

export const useAccessApi = (): AccessApi => useClient(createAccessApi)
