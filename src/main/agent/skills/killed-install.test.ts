import { test } from 'vitest'
import soak from '../../../../tests/soak/skills.soak'

// `npm run soak -- skills` does the same a hundred times.
test('killed while it replaces skills, the program has each one whole, and all that people wrote', () => soak(6))
