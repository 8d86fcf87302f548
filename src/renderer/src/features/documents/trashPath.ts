/** The folder in which each part of the knowledge store keeps what people have thrown away. */
const TRASH = '.trash'

export const isTrashPath = (path: string): boolean => path.split('/').includes(TRASH)
