/** Whatever goes on by itself: it begins with `start`, and the returned function ends it. */
export interface Startable {
  start(): () => void
}
