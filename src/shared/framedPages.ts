/** Where the program's own pages live. No server answers there: the main process does, for its windows alone. */
export const PROGRAM_ORIGIN = 'http://app.loomwell.localhost'

/**
 * Where documents with scripts of their own come from. Each has a host to itself, which its key names, and with it a
 * process, so that one that never ends holds up no other.
 */
export const DOCUMENTS = 'http://*.documents.loomwell.localhost/'

/**
 * Where texts without scripts come from. Each has a process to itself, too: what is hard to draw holds up neither the
 * window nor the texts beside it.
 */
export const LETTERS = 'http://*.letters.localhost/'

/** Where the browser's viewer finds PDFs under their own names. */
export const PDFS = 'http://pdfs.localhost/'
