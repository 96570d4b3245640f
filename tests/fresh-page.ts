// Files of page tests that run one after the other share a browser profile. Each begins with an empty one.
import { deleteDB } from 'idb'

localStorage.clear()
sessionStorage.clear()
const databases = await indexedDB.databases()
await Promise.all(databases.map(({ name = '' }) => deleteDB(name)))
