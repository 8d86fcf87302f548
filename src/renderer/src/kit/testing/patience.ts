/*
 * Sets how long Testing Library's asynchronous helpers wait, on import.
 */
import { configure } from '@testing-library/react'
import { PATIENCE_MS } from '@shared/testing/patience'

configure({ asyncUtilTimeout: PATIENCE_MS })
