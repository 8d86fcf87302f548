import type { AppBlueprint } from '@renderer/services/loomwell/integrations/integrationRecords'

export const rowIdOf = ({ id }: AppBlueprint): string => `workspace-app-${id}`

/** Where the keyboard goes on when the form or the dialog of an application has closed. */
export const findRowButton = (app: AppBlueprint | null): HTMLElement | null =>
  (app && document.getElementById(rowIdOf(app))?.querySelector<HTMLElement>('button:enabled')) ??
  null
