import { describe, expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { signInTo } from '../../session/testing/signIn'
import { runtimes } from '../testing/runtimes'
import { createAssetClient, type AssetClient, type KnowledgeAsset } from './assetClient'

const IMAGE = 'brand/Packaging/Box.webp'

const deployment = await startDeployment()

describe.each(runtimes)('%s', (_, connect) => {
  const assets = () => createAssetClient(connect(signInTo(deployment).session))

  it.each<[query: string[], read: (client: AssetClient) => Promise<KnowledgeAsset>]>([
    [
      ['referrer=brand/Packaging/Packaging.md', 'companyWide=true'],
      (client) =>
        client.fetchKnowledgeAssetBlob(IMAGE, {
          referrer: 'brand/Packaging/Packaging.md',
          companyWide: true,
          citationConversationId: '',
        }),
    ],
    [
      ['intent=download', 'citationConversationId=c'],
      (client) =>
        client.fetchKnowledgeAssetBlobForDownload(IMAGE, {
          companyWide: false,
          citationConversationId: 'c',
        }),
    ],
  ])('reads an image with %j', async (query, read) => {
    const { blob, contentType } = await read(assets())
    expect([contentType, blob.type, blob.size > 0]).toEqual(['image/webp', 'image/webp', true])
    const sent = deployment.traffic.to('GET', `/v1/knowledge/file-assets/${IMAGE}/content`).at(-1)
    expect(sent?.query.map((pair) => pair.join('='))).toEqual(query)
  })

  it('tells when there is no such file', async () => {
    await expect(assets().fetchKnowledgeAssetBlobById('nowhere')).rejects.toMatchObject({
      name: 'LoomwellHttpError',
      code: 'not_found',
      httpStatus: 404,
    })
    await expect(assets().fetchKnowledgeAssetBlob('/etc/passwd')).rejects.toMatchObject({
      code: 'invalid_path',
    })
  })
})
