const MAX_LENGTH = 255

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

/** The title of a meeting until it gets a better one. */
export function defaultTitle(startedAt: Date): string {
  const day = `${startedAt.getDate()} ${MONTHS[startedAt.getMonth()]} ${startedAt.getFullYear()}`
  const time = [startedAt.getHours(), startedAt.getMinutes()]
    .map((part) => String(part).padStart(2, '0'))
    .join(':')
  return `Recording ${day}, ${time}`
}

/** The name of the file that a recording was made from. */
export function titleOfFile(name: string): string {
  const title = name.replace(/\.[^.]*$/, '').trim()
  return Array.from(title).slice(0, MAX_LENGTH).join('') || 'Imported audio'
}

/** A title that fits the list: one line of 1 to 255 characters. Fails with what is wrong with it. */
export function parseTitle(value: unknown): string {
  const title = typeof value === 'string' ? value.trim() : ''
  if (!title) throw new Error('Recording title must not be empty.')
  if (Array.from(title).length > MAX_LENGTH) {
    throw new Error(`Recording title must be ${MAX_LENGTH} characters or fewer.`)
  }
  if (/[\r\n]/.test(title)) throw new Error('Recording title must be a single line.')
  return title
}
