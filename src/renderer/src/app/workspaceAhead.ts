import { localValues } from '@renderer/kit/lib/storedValues'
import { SIGNED_IN_NOTE } from './signedInNote'

/** Whether the next start will most likely show the workspace. */
export const isWorkspaceExpected = (): boolean => localValues.readText(SIGNED_IN_NOTE) !== null

export function expectWorkspace(isSignedIn: boolean): void {
  if (isSignedIn) localValues.writeText(SIGNED_IN_NOTE, 'yes')
  else localValues.remove(SIGNED_IN_NOTE)
}
