import { useEffect, useEffectEvent, useState } from 'react'

/** What a slow check says about a subject; undefined until it has answered for the present one. */
export function useAnswerAbout<T>(subject: string, ask: () => Promise<T>): T | undefined {
  const [answer, setAnswer] = useState<{ subject: string; value: T }>()
  const askNow = useEffectEvent(ask)
  useEffect(() => {
    let isLeft = false
    void askNow().then((value) => {
      if (!isLeft) setAnswer({ subject, value })
    })
    return () => {
      isLeft = true
    }
  }, [subject])
  return answer?.subject === subject ? answer.value : undefined
}
