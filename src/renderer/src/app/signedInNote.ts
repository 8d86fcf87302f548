/** Where the browser notes that somebody is signed in. The page reads it before any script of its own runs. */
export const SIGNED_IN_NOTE = 'loomwell.signed-in'
