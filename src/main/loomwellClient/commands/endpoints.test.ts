/*
 * Sends the command cases to a sample deployment and collects the requests that it answers with
 * `No such endpoint`. Other rejections are swallowed on purpose, because only the existence of the
 * address matters here.
 */
import { isRecord } from '@shared/json/records'
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { commandCases } from '../testing/commandCases'
import { commandHandlers } from './index'

it('asks a deployment only for what it offers', async () => {
  const deployment = await startDeployment()
  const unknown: string[] = []
  for (const [command, args, request] of commandCases) {
    const answer = commandHandlers[command]?.(args, { baseUrl: `${deployment.origin}/v1` })
    await answer?.catch((failure: unknown) => {
      if (isRecord(failure) && String(failure.message).startsWith('No such endpoint')) {
        unknown.push(request)
      }
    })
  }
  expect(unknown).toEqual([])
})
