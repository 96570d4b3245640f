/**
 * Texts in which an address stands. The address is a value, filled from `shared/addresses.ts`, so that no translation
 * holds one.
 */
import type { TextKey } from './text-keys'

/** The setup guide introduces itself in three pieces, cut where the addresses of two links stand. */
export const GUIDE_GREETING =
  "## 👋 Hey! I'm Nelby, your setup guide assistant.\n\nParlane is an **all-in-one AI chat client** that supports 30+ mainstream models including ChatGPT, Claude, DeepSeek, and more.\n\n### ✨ Key Features\n- 🔐 **Local First** — Your data stays on your device, ensuring privacy and security\n- 🎯 **Multi-Model Support** — One app, chat with all AI models\n- 📚 **Knowledge Base** — Let AI understand your private documents\n\n### 📖 Get Help\n- 📕 [Product Manual](" satisfies TextKey

export const GUIDE_GREETING_WITH_SETUP_PAGE =
  "## 👋 Hey! I'm Nelby, your setup guide assistant.\n\nParlane is an **all-in-one AI chat client** that supports 30+ mainstream models including ChatGPT, Claude, DeepSeek, and more.\n\n### ✨ Key Features\n- 🔐 **Local First** — Your data stays on your device, ensuring privacy and security\n- 🎯 **Multi-Model Support** — One app, chat with all AI models\n- 📚 **Knowledge Base** — Let AI understand your private documents\n\n### 📖 Get Help\n- 🎬 [Step-by-step setup guide on Xiaohongshu]({{setup_guide_page}}) (recommended)\n- 📕 [Product Manual](" satisfies TextKey

export const GUIDE_HELP_CENTER = ') — Detailed feature documentation\n- 🆘 [Help Center](' satisfies TextKey

export const GUIDE_CLOSING =
  ") — FAQs\n- 📮 Contact us: {{support_email}}\n\n---\n\n**Let's get you set up!** First, how much experience do you have with AI?" satisfies TextKey

export const GUIDE_CLOSING_WITH_PROFILE_PAGE =
  ") — FAQs\n- 📮 Contact us: {{support_email}}\n\n💡 Follow Parlane on [Xiaohongshu]({{profile_page}}) for updates and tips\n\n---\n\n**Let's get you set up!** First, how much experience do you have with AI?" satisfies TextKey

export const MANAGE_PUBLISHED_PAGES =
  'Manage your published pages at <ManageLink>{{loftwell_site}}</ManageLink>. Sign in there with the email address of your Parlane account.' satisfies TextKey

export const ACCOUNT_UNAVAILABLE =
  "We can't sign you in to this account. If you believe this is a mistake, please contact {{support_email}}." satisfies TextKey

export const WAITING_FOR_SIGN_IN = 'Waiting for you to finish signing in at {{parlane_site}}...' satisfies TextKey
