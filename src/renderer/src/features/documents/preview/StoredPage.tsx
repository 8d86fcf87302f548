import { framedPage, STORED_PAGE_SANDBOX } from './framedPage'

/** An HTML document as it is stored. Nothing that happens in it is kept. */
export const StoredPage = ({ html, title }: { html: string; title: string }) => (
  <iframe
    className="stored-page"
    title={title}
    sandbox={STORED_PAGE_SANDBOX}
    srcDoc={framedPage(html)}
  />
)
