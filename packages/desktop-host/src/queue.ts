/**
 * Returns a function that runs tasks one after the other. A task runs at once when nothing is under way,
 * so that short ones lose no time to a long one that never was.
 */
export function createQueue(
  onFailure: (cause: unknown) => void,
): (task: () => void | Promise<void>) => void {
  let last: Promise<void> | null = null
  return (task) => {
    const current = last ? last.then(task) : task()
    if (!current) return
    const done: Promise<void> = current.catch(onFailure).then(() => {
      if (last === done) last = null
    })
    last = done
  }
}
