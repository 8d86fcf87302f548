/*
 * Drives the PocketSphinx C libraries through koffi. The native decoder keeps its own state, so
 * each `feed` passes just the new sound, and `isListening` records whether an utterance is open in
 * it. Slow calls run on another thread; short ones run directly.
 */
import koffi from 'koffi'
import type { ModelFiles, RunningModel } from './recogniser'

type NativeFunction = ReturnType<ReturnType<typeof koffi.load>['func']>

/** The basic recogniser that Linux distributions ship. */
export async function loadSphinx({ paths }: ModelFiles): Promise<RunningModel> {
  const base = koffi.load('libsphinxbase.so.3')
  const sphinx = koffi.load('libpocketsphinx.so.3')
  const parseArguments = base.func('void *cmd_ln_parse_r(void *, void *, int, const char **, int)')
  const definitions = sphinx.func('void *ps_args()')
  const init = sphinx.func('void *ps_init(void *)')
  const start = sphinx.func('int ps_start_utt(void *)')
  const process = sphinx.func('int ps_process_raw(void *, const int16_t *, size_t, int, int)')
  const finish = sphinx.func('int ps_end_utt(void *)')
  const hypothesis = sphinx.func('const char *ps_get_hyp(void *, void *)')

  const options = ['-hmm', paths.acoustics, '-lm', paths.language, '-dict', paths.words]
  const settings = [...options, '-logfn', '/dev/null']
  const config = parseArguments(null, definitions(), settings.length, settings, 1)
  // A null configuration skips `init`, so both ways of failing end in the error below.
  const decoder: unknown = config && (await callAsync(init, config))
  if (!decoder) throw new Error('The speech model cannot be loaded.')

  let isListening = false
  // The library returns null as long as it has no hypothesis, which becomes an empty text.
  const textSoFar = () => String(hypothesis(decoder, null) ?? '')

  async function end() {
    if (!isListening) return ''
    // Set before the wait, so a second `end` in the meantime returns '' and does not end the same
    // utterance twice.
    isListening = false
    await callAsync(finish, decoder)
    return textSoFar()
  }

  return {
    async feed(pcm) {
      if (!isListening) start(decoder)
      isListening = true
      // The length counts samples, not bytes. The two zeros ask for a normal search and say that
      // this block is not the whole utterance.
      await callAsync(process, decoder, pcm, pcm.length, 0, 0)
    },
    partial: async () => (isListening ? textSoFar() : ''),
    end,
    async cancel() {
      // Ends the native utterance and drops its text, so the next `feed` can start a new one.
      await end()
    },
  }
}

/** Runs a slow function on another thread, so that messages are still heard. */
const callAsync = (run: NativeFunction, ...args: unknown[]) =>
  new Promise<unknown>((resolve, reject) => {
    run.async(...args, (error: unknown, result: unknown) =>
      error ? reject(error instanceof Error ? error : new Error(String(error))) : resolve(result),
    )
  })
