import { notFound } from '../http/errors.ts'
import { sha256 } from '../sha256.ts'

/** Version 2 has folders of skills alone, version 1 also documents beside them. */
export type PackageVersion = 1 | 2

interface BlueprintSource {
  path: string
  content_type: string
  bytes: Uint8Array<ArrayBuffer>
}

/** A package of the repository. Its files lie below "skills" and "documents". */
export interface Blueprint {
  slug: string
  title: string
  description: string
  category: { slug: string; name: string }
  readme: string
  /** Raised by each change. */
  edition: number
  files: BlueprintSource[]
}

export interface PackageFile extends BlueprintSource {
  kind: 'text' | 'image'
  size_bytes: number
  sha256: string
}

/** A blueprint as a deployment of one version sees it. */
export interface BlueprintPackage {
  slug: string
  blueprint_generation: string
  package_sha256: string
  skills: { package_path: string; name: string; description: string }[]
  files: PackageFile[]
}

export interface BlueprintStore {
  /** How the deployment reaches the repository. The key is never shown. */
  app: { installed: boolean; enabled: boolean; key: string | null; repository_url: string }
  /** Whether the repository answers. */
  isReachable: boolean
  blueprints: Blueprint[]
  pageSize: number
  /** A file whose contents arrive with one byte changed. */
  damaged: string | null
  find(slug: string): Blueprint
  /** The repository gets another edition, with a line more in its first file. */
  publish(blueprint: Blueprint): void
}

const textOf = (bytes: Uint8Array) => Buffer.from(bytes).toString()

export function createBlueprintStore(): BlueprintStore {
  const store: BlueprintStore = {
    app: {
      installed: false,
      enabled: false,
      key: null,
      repository_url: 'https://blueprints.northlight.example',
    },
    isReachable: true,
    blueprints: [],
    pageSize: 50,
    damaged: null,
    find(slug) {
      const found = store.blueprints.find((each) => each.slug === slug)
      if (!found) throw notFound('No such Blueprint')
      return found
    },
    publish(blueprint) {
      blueprint.edition += 1
      const [first] = blueprint.files
      if (!first) return
      const line = `\nEdition ${blueprint.edition}.\n`
      first.bytes = new Uint8Array(Buffer.from(textOf(first.bytes) + line))
    },
  }
  return store
}

export function packageOf(blueprint: Blueprint, version: PackageVersion): BlueprintPackage {
  const { edition, files, slug } = blueprint
  const skills = version === 2 ? '' : 'skills/'
  const packed = files
    .filter(({ path }) => version === 1 || path.startsWith('skills/'))
    .map((file): PackageFile => ({
      ...file,
      path: file.path.replace(/^skills\//, skills),
      kind: file.content_type.startsWith('image/') ? 'image' : 'text',
      size_bytes: file.bytes.length,
      sha256: sha256(file.bytes),
    }))
  return {
    slug,
    blueprint_generation: `${slug}-${edition}`,
    package_sha256: sha256(JSON.stringify(packed.map((file) => [file.path, file.sha256]))),
    skills: packed.flatMap(({ bytes, path }) => {
      const [, name] = /^(?:skills\/)?([^/]+)\/SKILL\.md$/.exec(path) ?? []
      const [, description = ''] = /^description: (.+)$/m.exec(textOf(bytes)) ?? []
      return name ? { package_path: skills + name, name, description } : []
    }),
    files: packed,
  }
}

export const countsOf = ({ files, skills }: BlueprintPackage) => ({
  skills: skills.length,
  documents: files.filter(({ path }) => path.startsWith('documents/')).length,
  images: files.filter(({ kind }) => kind === 'image').length,
})
