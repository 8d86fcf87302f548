/*
 * Shows a letter's HTML in a sandboxed frame and gathers the pictures that the frame reports as
 * missing. Each message from the frame is tested for such a report; the picture is then fetched
 * over the connection and kept in state beside the HTML it belongs to. Once there is one, a line
 * below the frame offers to save them.
 */
import { useState } from 'react'
import { LETTERS } from '@shared/framedPages'
import { isLaidOut, letterPage, missingPicture } from '@shared/letterPage'
import { NotShown } from '@renderer/kit/controls/NotShown'
import {
  FramedDocument,
  type FramedDocumentProps,
} from '@renderer/kit/framedDocument/FramedDocument'
import { createAssetClient } from '@renderer/services/loomwell/assets/assetClient'
import { useFileSaving } from '@renderer/services/loomwell/assets/useFileSaving'
import { useConnection } from '@renderer/services/session/connection'

interface FramedLetterProps extends Pick<
  FramedDocumentProps,
  'title' | 'html' | 'className' | 'tabIndex' | 'onMessage'
> {
  /** What it is called where it can't be shown, such as "This signature". */
  what: string
}

/** What is only to be looked at. Below it stands a line for those of its pictures that no page can show. */
export function FramedLetter({ what, html, onMessage, ...attributes }: FramedLetterProps) {
  const connection = useConnection()
  const save = useFileSaving()
  const [refused, setRefused] = useState({ html, pictures: new Map<string, Blob>() })
  // Pictures found in an earlier `html` drop out in the same render in which it changes, with no
  // effect to reset the state.
  const pictures = refused.html === html ? [...refused.pictures.values()] : []

  async function lookWhy(url: string) {
    if (!connection) return
    const { fetchRefusedPicture } = createAssetClient(connection.transport)
    const picture = await fetchRefusedPicture(url).catch(() => null)
    if (!picture) return
    // Lookups can finish in any order, so each adds to the newest state. The address is the key: a
    // picture reported twice is kept once.
    setRefused((known) => {
      const others = known.html === html ? known.pictures : []
      return { html, pictures: new Map([...others, [url, picture]]) }
    })
  }
  async function savePictures() {
    // Saves one after the other, and a save without a truthy result ends the loop.
    for (const [index, picture] of pictures.entries()) {
      if (!(await save(picture, `Picture ${index + 1}.svg`))) return
    }
  }
  return (
    <>
      <FramedDocument
        {...attributes}
        html={letterPage(html)}
        sandbox="allow-scripts"
        site={LETTERS}
        onMessage={(data, frame) => {
          const url = missingPicture(data)
          if (url) void lookWhy(url)
          onMessage?.(data, frame)
        }}
        isLaidOut={isLaidOut}
        instead={{
          what,
          onSave: () =>
            void save(new Blob([html], { type: 'text/html' }), `${attributes.title}.html`),
        }}
      />
      {pictures.length > 0 && <NotShown what="A picture" onSave={() => void savePictures()} />}
    </>
  )
}
