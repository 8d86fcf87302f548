/** A process of macOS. Its serial number tells it from a later one with the same id. */
export interface NativeTextTarget {
  psn: readonly [high: number, low: number]
  pid: number
}

/** An object that macOS owns; null when it could not be made. */
export type MacHandle = bigint | null

/** The functions of macOS that typing into another program takes, under their own names. */
export interface MacFunctions {
  /** Both fill the given array and return 0 when all went well. */
  GetFrontProcess(psn: Uint32Array): number
  GetProcessPID(psn: Uint32Array, pid: Int32Array): number

  AXIsProcessTrusted(): boolean
  CGPreflightPostEventAccess(): boolean
  CGEventSourceFlagsState(state: number): number | bigint

  CGEventSourceCreate(state: number): MacHandle
  CGEventCreateKeyboardEvent(source: MacHandle, key: number, isDown: boolean): MacHandle
  CGEventSetFlags(event: MacHandle, flags: number): void
  CGEventKeyboardSetUnicodeString(event: MacHandle, length: number, utf16: Uint8Array): void
  CGEventPostToPid(pid: number, event: MacHandle): void
  CFRelease(object: MacHandle): void
}

/** Types into the program in front with key events that carry text. */
export interface MacTextBackend {
  foreground(): NativeTextTarget
  /** Whether the person lets this program type into others. */
  canPost(): boolean
  modifiersDown(): boolean
  post(text: string, target: NativeTextTarget): void
}

const HARDWARE_STATE = 1
const PRIVATE_STATE = -1
/** Shift, Control, Option and Command. */
const MODIFIERS = 0x1e0000

export function createMacTextBackend(ffi: MacFunctions): MacTextBackend {
  function createEvent(source: MacHandle, isDown: boolean, text: string): MacHandle {
    const event = ffi.CGEventCreateKeyboardEvent(source, 0, isDown)
    if (event === null) return null
    ffi.CGEventSetFlags(event, 0)
    ffi.CGEventKeyboardSetUnicodeString(event, text.length, Buffer.from(text, 'utf16le'))
    return event
  }

  return {
    foreground() {
      const psn = new Uint32Array(2)
      const pid = new Int32Array(1)
      const isKnown = ffi.GetFrontProcess(psn) === 0 && ffi.GetProcessPID(psn, pid) === 0
      const [high = 0, low = 0] = psn
      const [id = 0] = pid
      if (!isKnown || id <= 0) throw new Error('Could not identify the focused application.')
      return { psn: [high, low], pid: id }
    },
    canPost: () => ffi.CGPreflightPostEventAccess(),
    modifiersDown: () => (Number(ffi.CGEventSourceFlagsState(HARDWARE_STATE)) & MODIFIERS) !== 0,

    post(text, { pid }) {
      const source = ffi.CGEventSourceCreate(PRIVATE_STATE)
      if (source === null) throw new Error('Could not create a native keyboard source.')
      const down = createEvent(source, true, text)
      const up = createEvent(source, false, text)
      try {
        if (down === null || up === null) throw new Error('Could not create native text events.')
        try {
          ffi.CGEventPostToPid(pid, down)
        } finally {
          // A key that went down has to come up again.
          ffi.CGEventPostToPid(pid, up)
        }
      } finally {
        for (const made of [down, up, source]) if (made !== null) ffi.CFRelease(made)
      }
    },
  }
}
