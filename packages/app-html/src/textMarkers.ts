/** Frames two texts as the deployment frames lines that it could not join. */
export const textMarkers = (mine: string, theirs: string): string =>
  `<<<<<<< mine\n${mine}\n=======\n${theirs}\n>>>>>>> theirs\n`
