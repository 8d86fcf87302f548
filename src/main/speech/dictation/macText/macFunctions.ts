import koffi from 'koffi'
import type { MacFunctions } from './macTextBackend'

const FRAMEWORKS = '/System/Library/Frameworks'

/** Fails on every other system. */
export function loadMacFunctions(): MacFunctions {
  const load = (name: string) => koffi.load(`${FRAMEWORKS}/${name}.framework/${name}`)
  const carbon = load('Carbon')
  const services = load('ApplicationServices')
  return {
    GetFrontProcess: carbon.func('int32_t GetFrontProcess(void *psn)'),
    GetProcessPID: carbon.func('int32_t GetProcessPID(const void *psn, void *pid)'),

    AXIsProcessTrusted: services.func('bool AXIsProcessTrusted()'),
    CGPreflightPostEventAccess: services.func('bool CGPreflightPostEventAccess()'),
    CGEventSourceFlagsState: services.func('uint64_t CGEventSourceFlagsState(int32_t state)'),

    CGEventSourceCreate: services.func('void *CGEventSourceCreate(int32_t state)'),
    CGEventCreateKeyboardEvent: services.func(
      'void *CGEventCreateKeyboardEvent(void *source, uint16_t key, bool isDown)',
    ),
    CGEventSetFlags: services.func('void CGEventSetFlags(void *event, uint64_t flags)'),
    CGEventKeyboardSetUnicodeString: services.func(
      'void CGEventKeyboardSetUnicodeString(void *event, unsigned long length, const void *utf16)',
    ),
    CGEventPostToPid: services.func('void CGEventPostToPid(int32_t pid, void *event)'),
    CFRelease: services.func('void CFRelease(void *object)'),
  }
}
