/*
 * Runs in a world of its own in every document, where the page's scripts see and change nothing. It hands
 * the first script of the program's own page, and nothing else, a way to the program. `OWN_ORIGIN` and
 * `RELAY` stand in front of it; `tell` is the function that the browser gives to this world.
 */
if (window === top && location.origin === OWN_ORIGIN) {
  // Both worlds call each other on it, at once and with copies.
  const port = new EventTarget()
  const heldFiles = new Map()
  const longMessages = new Map()
  let lastId = 0

  port.addEventListener('said', ({ detail }) => {
    if (typeof detail === 'string') return tell(detail)
    const id = ++lastId
    if (detail instanceof File) {
      heldFiles.set(id, detail)
      port.dispatchEvent(new CustomEvent('held', { detail: id }))
    } else {
      longMessages.set(id, { message: detail, stored: store(detail) })
      tell(RELAY.longMessage + id)
    }
  })

  const ask = (call) => new Promise(call)

  /** Has the browser put the message on the disk, where the program reads it. */
  async function store(message) {
    const { root } = await ask((resolve, reject) =>
      webkitRequestFileSystem(TEMPORARY, message.size, resolve, reject),
    )
    const entry = await ask((resolve, reject) =>
      root.getFile(crypto.randomUUID(), { create: true }, resolve, reject),
    )
    const writer = await ask((resolve, reject) => entry.createWriter(resolve, reject))
    await ask((resolve, reject) => {
      writer.onwriteend = resolve
      writer.onerror = () => reject(writer.error)
      writer.write(message)
    })
    const file = await ask((resolve, reject) => entry.file(resolve, reject))
    return { entry, file }
  }

  const hear = (detail) => void port.dispatchEvent(new CustomEvent('heard', { detail }))
  const input = Object.assign(document.createElement('input'), { type: 'file' })

  /** What the program calls. */
  globalThis.relay = {
    hear,
    input,
    hearFile: () =>
      ask((resolve) => {
        port.addEventListener('read', resolve, { once: true })
        hear(input.files[0])
      }),
    heldFile(id) {
      const file = heldFiles.get(id)
      heldFiles.delete(id)
      return file
    },
    storedMessage: async (id) => (await longMessages.get(id).stored).file,
    /** For a message that could not be stored. */
    messageText: (id) =>
      ask((resolve, reject) => {
        const reader = new FileReader()
        reader.onload = () => resolve(reader.result.replace(/^.*,/, ''))
        reader.onerror = () => reject(reader.error)
        reader.readAsDataURL(longMessages.get(id).message)
      }),
    forgetMessage(id) {
      const { stored } = longMessages.get(id)
      longMessages.delete(id)
      const ignore = () => {}
      stored.then(({ entry }) => entry.remove(ignore, ignore), ignore)
    },
  }

  addEventListener(
    RELAY.connect,
    (event) => {
      event.stopImmediatePropagation()
      dispatchEvent(new FocusEvent(RELAY.port, { relatedTarget: port }))
    },
    { once: true, capture: true },
  )
  tell(RELAY.hello)
}
