import { createContext } from 'react'

/** The document that an editor shows: its images are read on its behalf. */
export const EditedDocument = createContext<{ path: string; companyWide: boolean }>({
  path: '',
  companyWide: false,
})
