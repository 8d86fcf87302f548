/** Where the program's own pages live. No server answers there: the main process does, for its windows alone. */
export const PROGRAM_ORIGIN = 'http://app.loomwell.localhost'

/** Where documents with scripts of their own come from. Each has an origin to itself. */
export const DOCUMENTS = 'http://documents.loomwell.localhost/'

/** Where texts without scripts come from. They belong to the program's origin, so that it can measure them. */
export const LETTERS = `${PROGRAM_ORIGIN}/letters/`
