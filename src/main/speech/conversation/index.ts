export {
  createConversationSpeech,
  isSpeechId,
  type ConversationSpeech,
  type ConversationTarget,
} from './conversationSpeech'
