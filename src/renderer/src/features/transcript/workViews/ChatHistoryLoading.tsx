import productLogo from '@renderer/kit/assets/loomwell-logo.png'
import './ChatHistoryLoading.css'

/** Stands in for a chat that was opened and is still read. */
export const ChatHistoryLoading = () => (
  <div className="chat-history-loading" role="status" aria-label="Loading chat…">
    <img src={productLogo} alt="" />
  </div>
)
