import { test } from 'vitest'
import soak from '../../../tests/soak/store.soak'

// `npm run soak -- store` does the same a hundred times.
test('killed in the middle of its writes, the store has every confirmed one', { timeout: 60_000 }, () => soak(4))
