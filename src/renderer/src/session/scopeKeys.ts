/** Names a person on a deployment, for whatever a window keeps for each of them. */
export const deploymentSnapshotKey = (deploymentId: string, userId: string | null): string =>
  `${deploymentId}::${userId ?? ''}`
