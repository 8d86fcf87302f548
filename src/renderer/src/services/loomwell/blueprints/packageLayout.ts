interface PackageFile {
  path: string
  kind: 'text' | 'image'
}

interface SkillPackage {
  counts: { skills: number; documents: number; images: number }
  skills: readonly { package_path: string; name: string }[]
  files: readonly PackageFile[]
}

/** Whether each file has a place of its own. One that shares it with another could be installed unseen. */
export function areFilesApart(files: readonly PackageFile[]): boolean {
  const paths = new Set(files.map(({ path }) => path))
  const isFolder = new Set(files.flatMap(({ path }) => foldersOf(path)))
  return paths.size === files.length && !files.some(({ path }) => isFolder.has(path))
}

function foldersOf(path: string): string[] {
  const segments = path.split('/').slice(0, -1)
  return segments.map((_, index) => segments.slice(0, index + 1).join('/'))
}

const FOLDER_NAME = /^[a-z\d](?:[a-z\d-]{0,62}[a-z\d])?$/
const isFolderName = (name: string) =>
  FOLDER_NAME.test(name) && name !== 'documents' && name !== 'skills'

// oxlint-disable-next-line no-control-regex -- Nothing of the kind may be in a name.
const NEVER_IN_PATHS = /[\0-\x1f\x7f\\]/

function isSkillFile(path: string): boolean {
  const segments = path.split('/')
  return (
    segments.length > 1 &&
    isFolderName(segments[0] ?? '') &&
    !NEVER_IN_PATHS.test(path) &&
    !segments.some((segment) => segment === '' || segment === '.' || segment === '..')
  )
}

/** Whether a package consists of folders, one for each skill, with its instructions directly in it. */
export function isSkillPackage({ counts, skills, files }: SkillPackage): boolean {
  const names = new Set(skills.map(({ name }) => name))
  const folders = new Set(files.map(({ path }) => path.split('/', 1)[0] ?? ''))
  const instructed = new Set(
    files.flatMap(({ kind, path }) => {
      const [folder = '', name, ...deeper] = path.split('/')
      return name === 'SKILL.md' && deeper.length === 0 && kind === 'text' ? folder : []
    }),
  )
  return (
    skills.length > 0 &&
    names.size === skills.length &&
    skills.every(
      ({ name, package_path }) =>
        package_path === name && isFolderName(name) && instructed.has(name),
    ) &&
    files.every(({ path }) => isSkillFile(path)) &&
    folders.size === names.size &&
    counts.documents === 0 &&
    counts.skills === skills.length &&
    counts.images === files.filter(({ kind }) => kind === 'image').length
  )
}
