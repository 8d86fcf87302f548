/**
 * What the program's pages may load. Live documents run their own scripts in sandboxed frames, which
 * inherit this policy; recordings come from a server on this machine.
 */
export const CONTENT_SECURITY_POLICY = Object.entries({
  'default-src': "'self'",
  'script-src': "'self' 'unsafe-inline' 'unsafe-eval'",
  'style-src': "'self' 'unsafe-inline'",
  'img-src': '* data: blob:',
  'connect-src': "'self' http: https: ws: wss: blob:",
  'worker-src': "'self' blob:",
  'media-src': "'self' blob: http://127.0.0.1:*",
  'frame-src': "'self' blob:",
  'base-uri': "'self'",
  'form-action': "'self'",
})
  .map(([directive, sources]) => `${directive} ${sources}`)
  .join('; ')
