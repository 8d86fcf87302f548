import { having, number, text, type Check } from '@shared/json/checks'
import { isRecord, parseJson, type JsonRecord } from '@shared/json/records'
import type { InputDevice } from '@shared/speechProtocol'
import { CLIENT_NAME } from './pactl'

const recordsIn = (json: string): JsonRecord[] => {
  const list = parseJson(json)
  return Array.isArray(list) ? list.filter(isRecord) : []
}
const propertiesOf = ({ properties }: JsonRecord) => (isRecord(properties) ? properties : {})

const isNamed: Check<{ name: string; description: string }> = having({
  name: text,
  description: text,
})

/** A monitor plays back what a speaker gets: nobody speaks into it. */
const isMonitor = ({ name, monitor_source: of }: JsonRecord) =>
  (typeof of === 'string' && of !== '') || String(name).endsWith('.monitor')

export const readMicrophones = (sources: string, preferred: string): InputDevice[] =>
  recordsIn(sources)
    .filter((source) => !isMonitor(source))
    .filter(isNamed)
    .map(({ name, description }) => ({
      id: name,
      label: description,
      isDefault: name === preferred,
    }))

/** Null for a source that is not there. */
export function sourceNumber(sources: string, name: string): number | null {
  const index = recordsIn(sources).find((source) => source.name === name)?.index
  return typeof index === 'number' ? index : null
}

const isOutput: Check<{ index: number; source: number }> = having({ index: number, source: number })

/** What a program records, and from which source; undefined when it records nothing. */
export const recordingOf = (outputs: string, processId: number | undefined) =>
  recordsIn(outputs)
    .filter((each) => propertiesOf(each)['application.process.id'] === String(processId))
    .find(isOutput)

export const hasMicrophone = (sources: string): boolean =>
  recordsIn(sources).some((source) => !isMonitor(source))

/** The names of other programs that listen to a microphone. */
export function readMicrophoneUsers(outputs: string, sources: string): string[] {
  const monitors = new Set(
    recordsIn(sources)
      .filter(isMonitor)
      .map(({ index }) => index),
  )
  const names = recordsIn(outputs)
    .filter((output) => output.corked === false && !monitors.has(output.source))
    // Loopbacks have no client, and the level meters of volume controls only look.
    .filter(({ client, resample_method: method }) => isClient(client) && !isMeter(method))
    .map((output) => propertiesOf(output)['application.name'])
    .filter((name): name is string => typeof name === 'string' && name !== CLIENT_NAME)
  return [...new Set(names)].sort()
}

const isClient = (client: unknown) => client !== undefined && !/^(n\/a)?$/.test(String(client))
const isMeter = (method: unknown) => String(method).includes('peak')
