/** "1 file", "3 files". Words that don't end in "s" then come with their plural. */
export const counted = (count: number, one: string, many = `${one}s`): string =>
  `${count} ${count === 1 ? one : many}`
