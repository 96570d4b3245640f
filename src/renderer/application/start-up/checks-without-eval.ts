// Schemas would check records with code that they write themselves, which the page's policy refuses and reports.
import { z } from 'zod'

z.config({ jitless: true })
