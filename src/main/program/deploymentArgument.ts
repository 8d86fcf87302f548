const DEPLOYMENT = '--deployment='

/** The address of the deployment that a launch is to show. */
export const findDeployment = (launchArguments: readonly string[]): string | undefined =>
  launchArguments.find((argument) => argument.startsWith(DEPLOYMENT))?.slice(DEPLOYMENT.length)
