/*
 * Holds the built-in list of models, which readCatalog returns when no other place is named. The
 * entries carry no checksum, so downloadFile has nothing to compare, and createModels records the
 * sum and size it measured.
 */
import type { ModelFile, ModelRecord } from './modelRecord'

const HUB = 'https://huggingface.co'
const MEGABYTE = 1_000_000

/**
 * Each key becomes the role under which the recogniser later gets the file's path. For example,
 * tokens: ['tokens.txt', 1] gives the role 'tokens', 1,000,000 bytes and a url ending in
 * resolve/main/tokens.txt.
 */
const filesOf = (
  folder: string,
  files: Record<string, [name: string, megabytes: number]>,
): ModelFile[] =>
  Object.entries(files).map(([role, [name, megabytes]]) => ({
    role,
    name,
    url: `${HUB}/${folder}/resolve/main/${name}`,
    bytes: megabytes * MEGABYTE,
  }))

/** Few, so that nobody has to study them. Sizes are rounded; the server says the true ones. */
export const OFFERED_MODELS: ModelRecord[] = [
  {
    id: 'moonshine-base-en',
    label: 'English',
    sublabel: 'Small and quick',
    kind: 'moonshine',
    files: filesOf('csukuangfj/sherpa-onnx-moonshine-base-en-int8', {
      preprocessor: ['preprocess.onnx', 14],
      encoder: ['encode.int8.onnx', 50],
      uncachedDecoder: ['uncached_decode.int8.onnx', 122],
      cachedDecoder: ['cached_decode.int8.onnx', 100],
      tokens: ['tokens.txt', 1],
    }),
  },
  {
    id: 'parakeet-multilingual',
    label: 'Multilingual',
    sublabel: '25 European languages, best accuracy',
    kind: 'transducer',
    files: filesOf('csukuangfj/sherpa-onnx-nemo-parakeet-tdt-0.6b-v3-int8', {
      encoder: ['encoder.int8.onnx', 652],
      decoder: ['decoder.int8.onnx', 12],
      joiner: ['joiner.int8.onnx', 7],
      tokens: ['tokens.txt', 1],
    }),
  },
]
