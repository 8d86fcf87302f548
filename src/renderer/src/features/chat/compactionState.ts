/** Whether the deployment shortens a conversation that is in this state. */
export const isCompactionRunning = (state: string | null | undefined): boolean =>
  state === 'pending' || state === 'in_progress'
