/*
 * Builds a tiny ONNX speech model byte by byte, and the sound that it understands. The small
 * functions at the top encode protocol buffer fields, and modelFile combines them into a graph
 * that scores each word by the loudness of its bands. pitchOf ties the two halves together: sing
 * uses it to place a tone in the middle of the bands that the weights give to that word. Bands,
 * word order and tokens must therefore change together.
 */
import { Buffer } from 'node:buffer'

/** A real speech model of a few kilobytes. Its language are tones: each word is a pitch. */
export const TONE_WORDS = [
  'send',
  'the',
  'meeting',
  'notes',
  'before',
  'friday',
  'morning',
  'please',
]

/** The bands of pitch that the model listens to, and those that belong to a word. */
const BANDS = 80
const BANDS_OF_WORD = 5
/**
 * Eight words of five bands fill bands 30 to 69, which must stay below BANDS.
 */
const FIRST_BAND = 30
/**
 * One more than the words: index 0 is the blank, so word n has index n + 1.
 */
const SIZE = TONE_WORDS.length + 1

const melOf = (hertz: number) => 1127 * Math.log(1 + hertz / 700)
const pitchOf = (word: number) => {
  const lowest = melOf(20)
  const width = (melOf(7600) - lowest) / (BANDS + 1)
  // The middle of the word's five bands, counted from 1: word 0 has bands 30 to 34 and gets 33,
  // which is about 1250 Hz.
  const band = FIRST_BAND + BANDS_OF_WORD * word + BANDS_OF_WORD / 2 + 0.5
  return 700 * (Math.exp((lowest + width * band) / 1127) - 1)
}

// The model's file is a protocol buffer, written by hand.
function varint(value: number): Buffer {
  const bytes = []
  let rest = value
  // Seven bits go into each byte, lowest first, and 128 marks that more follow: 300 becomes 172,
  // 2. The value must be a whole number, not negative.
  for (; rest > 127; rest = Math.floor(rest / 128)) bytes.push((rest % 128) | 128)
  return Buffer.from([...bytes, rest])
}
const integer = (field: number, value: number) => Buffer.concat([varint(field * 8), varint(value)])
const bytes = (field: number, content: Buffer | string) => {
  // Text becomes UTF-8 here, before its length is taken, because the length counts bytes and not
  // characters.
  const data = Buffer.from(content as string)
  return Buffer.concat([varint(field * 8 + 2), varint(data.length), data])
}
const message = (field: number, ...parts: Buffer[]) => bytes(field, Buffer.concat(parts))

/**
 * The numbers ONNX uses for 32-bit floats and 64-bit integers.
 */
const FLOAT = 1
const INTEGER = 7
const tensor = (name: string, shape: number[], type: number, data: ArrayBufferLike) =>
  message(
    5,
    ...shape.map((size) => integer(1, size)),
    integer(2, type),
    bytes(8, name),
    bytes(9, Buffer.from(data)),
  )
const constant = (name: string, value: number) =>
  tensor(name, [1], INTEGER, BigInt64Array.of(BigInt(value)).buffer)
const step = (operation: string, inputs: string[], output: string, ...attributes: Buffer[]) =>
  message(
    1,
    ...inputs.map((input) => bytes(1, input)),
    bytes(2, output),
    bytes(4, operation),
    ...attributes,
  )
const port = (field: number, name: string, type: number, shape: (string | number)[]) =>
  message(
    field,
    bytes(1, name),
    message(
      2,
      message(
        1,
        integer(1, type),
        message(
          2,
          ...shape.map((size) =>
            message(1, typeof size === 'number' ? integer(1, size) : bytes(2, size)),
          ),
        ),
      ),
    ),
  )

/** Hears how much louder a word's bands are than all others. */
function modelFile(): Buffer {
  // A word's score is the mean of its own bands minus the mean of all 80. Its own bands weigh 1/5
  // - 1/80 = 0.1875 and the others -0.0125, which add up to 0, so sound equally loud everywhere
  // favours no word.
  const weights = new Float32Array(BANDS * SIZE).fill(-1 / BANDS)
  for (let band = 0; band < BANDS; band += 1) {
    weights[band * SIZE] = 0
    const word = Math.floor((band - FIRST_BAND) / BANDS_OF_WORD)
    if (word >= 0 && word < TONE_WORDS.length) {
      weights[band * SIZE + word + 1] = 1 / BANDS_OF_WORD - 1 / BANDS
    }
  }
  const silence = new Float32Array(SIZE)
  // The blank has a constant score of 4, so a word wins only when its bands exceed the overall
  // mean by more than that.
  silence[0] = 4
  const lastAxis = message(5, bytes(1, 'axis'), integer(3, 2), integer(20, 2))
  // Every fourth frame is scored. The length adds 3 before dividing by 4 to round up: 10 frames
  // give frames 0, 4 and 8, and 13 / 4 is 3.
  const graph = message(
    7,
    step('Slice', ['x', 'from', 'to', 'axis', 'step'], 'every4'),
    step('MatMul', ['every4', 'weights'], 'score'),
    step('Add', ['score', 'silence'], 'logits'),
    step('LogSoftmax', ['logits'], 'log_probs', lastAxis),
    step('Add', ['x_lens', 'three'], 'up'),
    step('Div', ['up', 'step'], 'log_probs_len'),
    bytes(2, 'tones'),
    constant('from', 0),
    constant('to', 1e9),
    constant('axis', 1),
    constant('step', 4),
    constant('three', 3),
    tensor('weights', [BANDS, SIZE], FLOAT, weights.buffer),
    tensor('silence', [SIZE], FLOAT, silence.buffer),
    port(11, 'x', FLOAT, ['N', 'T', BANDS]),
    port(11, 'x_lens', INTEGER, ['N']),
    port(12, 'log_probs', FLOAT, ['N', 'U', SIZE]),
    port(12, 'log_probs_len', INTEGER, ['N']),
  )
  return Buffer.concat([integer(1, 8), graph, message(8, bytes(1, ''), integer(2, 13))])
}

export const toneModelFiles = (): Record<string, Buffer> => ({
  'model.onnx': modelFile(),
  'tokens.txt': Buffer.from(
    ['<blk>', ...TONE_WORDS.map((word) => `▁${word}`)]
      .map((token, index) => `${token} ${index}\n`)
      .join(''),
  ),
})

const RATE = 16_000

/** Sings the words, as raw sound of 16 000 samples a second. */
export function sing(text: string): Int16Array {
  const words = text.split(' ').map((word) => TONE_WORDS.indexOf(word))
  const beat = RATE * 0.3
  // Each word takes 0.2 seconds of tone and 0.1 of silence. The extra half second leaves a quarter
  // before the first word, so four words make 27 200 samples.
  const sound = new Int16Array(beat * words.length + RATE * 0.5)
  words.forEach((word, index) => {
    for (let at = 0; at < RATE * 0.2; at += 1) {
      sound[index * beat + RATE * 0.25 + at] =
        10_000 * Math.sin((2 * Math.PI * pitchOf(word) * at) / RATE)
    }
  })
  return sound
}
