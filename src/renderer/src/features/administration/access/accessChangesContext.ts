/*
 * Hands the changes of access down the tree and lets a component follow just the part of their
 * state that it selects.
 */
import { useStore } from 'zustand'
import { providedValue } from '@renderer/kit/lib/providedValue'
import type { AccessChanges, AccessChangesState } from './createAccessChanges'

export const [AccessChangesProvider, useAccessChanges] =
  providedValue<AccessChanges>('the changes of access')

export const useAccessChangesState = <Value>(select: (state: AccessChangesState) => Value): Value =>
  useStore(useAccessChanges().store, select)
