/**
 * Stands first in every document that is shown or printed in a frame. Without it a document could reach
 * this machine and its neighbours, which take plain connections and seldom ask who calls.
 */
export const FRAMED_DOCUMENT_POLICY = `<meta http-equiv="Content-Security-Policy" content="default-src https: wss: data: blob: 'unsafe-inline' 'unsafe-eval'">`
