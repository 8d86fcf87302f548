/** A copy whose images another window can show: it has no access to what this one holds in memory. */
export async function inlineImages(element: Element): Promise<Element> {
  const copy = document.importNode(element, true)
  const images = Array.from(copy.querySelectorAll('img'))
  await Promise.all(
    images.map(async (image) => {
      // Only what is in view would be loaded, and nobody scrolls on paper.
      image.removeAttribute('loading')
      if (!image.src.startsWith('blob:')) return
      const data = await dataUrl(image.src)
      if (data) image.src = data
    }),
  )
  return copy
}

async function dataUrl(objectUrl: string): Promise<string | null> {
  try {
    const blob = await (await fetch(objectUrl)).blob()
    return await new Promise((resolve, reject) => {
      const reader = new FileReader()
      reader.onload = () => resolve(String(reader.result))
      reader.onerror = () => reject(reader.error)
      reader.readAsDataURL(blob)
    })
  } catch (failure) {
    // The rest of the page can still be printed.
    console.error('[print] image left out:', failure)
    return null
  }
}
