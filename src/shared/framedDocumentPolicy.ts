/** What documents may load: whatever the public web offers by a safe connection. */
export const DOCUMENT_SOURCES = "default-src https: wss: data: blob: 'unsafe-inline' 'unsafe-eval'"

/**
 * Stands first in every document that is shown or printed in a frame. In a browser, where no header can say
 * more, it keeps plain connections away from this machine and its neighbours.
 */
export const FRAMED_DOCUMENT_POLICY = `<meta http-equiv="Content-Security-Policy" content="${DOCUMENT_SOURCES}">`
