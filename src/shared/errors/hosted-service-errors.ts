// The errors that the hosted service and its helpers report by name, with the text that the user reads.
import { BaseError } from './errors'

/** Codes that a failed message can have without an error class of their own. */
export const MESSAGE_ERROR_CODES = {
  OCR_FAILED: 10006,
  FILE_PREPROCESS_FAILED: 20041,
  FILE_STORAGE_QUOTA_EXCEEDED: 20042,
  EMPTY_ATTACHMENT_CONTENT: 20043,
} as const

/**
 * One row of the table in the form that callers get. There is a single object for each row, and
 * the lookups by name and by code both hand out that object, so a change made to it would show in
 * every error that carries it.
 */
export interface HostedServiceErrorDetail {
  /**
   * The row's key, such as `file_too_large`. It is compared with the code names that services
   * send, so renaming a key here means that their answers are no longer recognised.
   */
  name: string
  /**
   * Copied to the error's own `code`. With that number alone, `getDetail` finds this record again.
   */
  code: number
  /** The English text, which is also its translation key. Its placeholders and tags are filled where it is shown. */
  i18nKey: string
}

/** The address is a placeholder, so that no translation holds it: `addresses.supportEmail`. */
const SUPPORT_SENTENCE = 'If this error continues, please send an email to {{support_email}} for support.'

/**
 * Each key is a code name, each value its number and text. Numbers must be unique, or the lookup
 * by code loses a row. 20041, 20042 and 20043 also stand in `MESSAGE_ERROR_CODES`, and both places
 * must agree for a message with such a code to find its text; 10006 has no row, so
 * `getDetail(10006)` is null. A changed word in a text is a changed translation key. `satisfies`
 * checks the shape of the rows and still keeps their literal keys, which a `Record<string, …>`
 * annotation would widen to any string.
 */
const TABLE = {
  rate_limit_exceeded: [20005, 'You have exceeded the rate limit for the ParlaneAI service. Please try again later.'],
  bad_params: [
    20006,
    'Invalid request parameters detected. Please try again later. Persistent failures may indicate an outdated software version. Consider upgrading to access the latest performance improvements and features.',
  ],
  file_type_not_supported: [
    20007,
    'File type not supported. Supported formats vary by parser. Try PDF, modern Office files, EPUB, CSV/TSV, HTML/Markdown, or non-binary text/code files. Legacy Office formats may require ParlaneAI cloud parsing.',
  ],
  file_expired: [
    20008,
    'The file you sent has expired. To protect your privacy, all file-related cache data has been cleared. You need to create a new conversation or refresh the context, and then send the file again.',
  ],
  file_not_found: [
    20009,
    'The cache data for the file was not found. Please create a new conversation or refresh the context, and then send the file again.',
  ],
  file_too_large: [20010, 'The file size exceeds the limit of 50MB. Please reduce the file size and try again.'],
  model_not_support_file: [
    20011,
    "The {{model}} API doesn't support document understanding. You can use <LinkToAdvancedFileProcessing>ParlaneAI Service</LinkToAdvancedFileProcessing> for cloud-based document analysis, or download <LinkToHomePage>Parlane Desktop App</LinkToHomePage> for local document analysis.",
  ],
  model_not_support_file_2: [
    20012,
    "The {{model}} API doesn't support document understanding. You can download <LinkToHomePage>Parlane Desktop App</LinkToHomePage> for local document analysis.",
  ],
  model_not_support_image: [
    20013,
    'Sorry, the current model {{model}} API itself does not support image understanding. If you need to send images, please switch to another model or use the recommended <OpenMorePlanButton>ParlaneAI Models</OpenMorePlanButton>.',
  ],
  model_not_support_image_2: [
    20014,
    'Vision capability is not enabled for Model {{model}}. Please enable it or set a default OCR model in <OpenSettingButton>Settings</OpenSettingButton>',
  ],
  model_not_support_non_text_file: [
    20017,
    'The {{model}} API itself does not support sending files. Due to the complexity of file parsing locally, Parlane only processes text-based files (including code). For additional file formats and enhanced document understanding capabilities, <LinkToAdvancedFileProcessing>ParlaneAI Service</LinkToAdvancedFileProcessing> is recommended.',
  ],
  model_not_support_non_text_file_2: [
    20018,
    'The {{model}} API itself does not support sending files. Due to the complexity of file parsing locally, Parlane only processes text-based files (including code).',
  ],
  system_error: [20019, `An error occurred while processing your request. Please try again later. ${SUPPORT_SENTENCE}`],
  unknown: [20020, `An unknown error occurred. Please try again later. ${SUPPORT_SENTENCE}`],
  model_not_support_web_browsing: [
    20021,
    'The {{model}} API itself does not support web browsing. Supported models: <OpenMorePlanButton>ParlaneAI models</OpenMorePlanButton>, {{supported_web_browsing_models}}',
  ],
  model_not_support_web_browsing_2: [
    20022,
    'The {{model}} API itself does not support web browsing. Supported models: {{supported_web_browsing_models}}',
  ],
  no_search_result: [
    20023,
    'No search results found. Please use another <OpenExtensionSettingButton>search provider</OpenExtensionSettingButton> or try again later.',
  ],
  search_sign_in_required: [20024, 'Please log in to ParlaneAI first'],
  tavily_api_key_required: [
    20025,
    'You have selected Tavily as the search provider, but an API key has not been entered yet. Please <OpenExtensionSettingButton>click here to open Settings</OpenExtensionSettingButton> and enter your API key, or choose a different search provider.',
  ],
  model_not_support_tool_use: [
    20026,
    'Tool use is not enabled for Model {{model}}. Please enable it in <OpenSettingButton>provider settings</OpenSettingButton> or switch to a model that supports tool use.',
  ],
  mobile_not_support_local_file_parsing: [
    20027,
    'Mobile devices temporarily do not support local parsing of this file type. Please use text files (txt, markdown, etc.) or use <LinkToAdvancedFileProcessing>ParlaneAI Service</LinkToAdvancedFileProcessing> for cloud-based document analysis.',
  ],
  web_not_support_local_file_parsing: [
    20028,
    'The web version temporarily does not support local parsing of this file type. Please use text files (txt, markdown, etc.) or use <LinkToAdvancedFileProcessing>ParlaneAI Service</LinkToAdvancedFileProcessing> for cloud-based document analysis.',
  ],
  local_parser_failed: [
    20029,
    'Local document parsing failed. You can go to <OpenDocumentParserSettingButton>Settings</OpenDocumentParserSettingButton> and switch to ParlaneAI for cloud-based document parsing.',
  ],
  parlane_ai_parser_failed: [20030, 'ParlaneAI document parsing failed. Please try again later.'],
  third_party_parser_failed: [
    20031,
    'Document parsing failed. You can go to <OpenDocumentParserSettingButton>Settings</OpenDocumentParserSettingButton> and switch to ParlaneAI for cloud-based document parsing.',
  ],
  third_party_parser_not_supported_in_chat: [
    20032,
    'Selected document parser is currently only supported in Knowledge Base. For chat file attachments, please go to <OpenDocumentParserSettingButton>Settings</OpenDocumentParserSettingButton> and switch to Local or ParlaneAI.',
  ],
  mineru_api_token_required: [
    20033,
    'MinerU API token is required. Please go to <OpenDocumentParserSettingButton>Settings</OpenDocumentParserSettingButton> and configure your MinerU API token.',
  ],
  parser_sign_in_required: [20046, 'Please log in to ParlaneAI first'],
  document_parser_not_configured: [
    20034,
    'This file type requires a document parser. Please go to <OpenDocumentParserSettingButton>Settings</OpenDocumentParserSettingButton> and enable ParlaneAI document parsing.',
  ],
  file_storage_quota_exceeded: [
    20042,
    'Storage is full. Delete some old conversations or large attachments, or free up device space, then try again.',
  ],
  bocha_api_key_required: [
    20035,
    'You have selected BoCha as the search provider, but an API key has not been entered yet. Please <OpenExtensionSettingButton>click here to open Settings</OpenExtensionSettingButton> and enter your API key, or choose a different search provider.',
  ],
  searxng_base_url_required: [
    20036,
    'You have selected SearXNG as the search provider, but an instance URL has not been entered yet. Please <OpenExtensionSettingButton>click here to open Settings</OpenExtensionSettingButton> and enter your SearXNG instance URL, or choose a different search provider.',
  ],
  querit_api_key_required: [
    20047,
    'You have selected Querit as the search provider, but an API key has not been entered yet. Please <OpenExtensionSettingButton>click here to open Settings</OpenExtensionSettingButton> and enter your API key, or choose a different search provider.',
  ],
  parse_link_failed: [20037, 'Failed to read webpage content. Please try again later or use a different URL.'],
  parse_link_not_supported: [
    20038,
    'The current search provider does not support reading webpages. Please <OpenExtensionSettingButton>choose a different search provider</OpenExtensionSettingButton> that supports this capability.',
  ],
  file_preprocess_failed: [20041, 'Failed to parse file. Please try again or use a different file format.'],
  empty_attachment_content: [
    20043,
    'No readable content was found in this attachment. Please check the file and try again.',
  ],
} satisfies Record<string, [code: number, text: string]>

/**
 * Taken from the table's keys, so a new row widens it by itself, and a misspelt name such as
 * `codeNameMap.file_to_large` fails the type check.
 */
export type HostedServiceErrorName = keyof typeof TABLE

/**
 * The message is what the caller passes, without a prefix such as the `API Error: ` of `ApiError`.
 * The text for the user travels apart from it in `detail.i18nKey`, its placeholders still
 * unfilled. Unlike the classes with a fixed code, each instance takes its code from its detail.
 */
export class ParlaneAIAPIError extends BaseError {
  override name = 'ParlaneAIAPIError'
  detail: HostedServiceErrorDetail

  constructor(message: string, detail: HostedServiceErrorDetail, requestId?: string) {
    super(message, { requestId })
    this.detail = detail
    // This has to follow `super`, whose field initialiser sets `code` to 1. An error made from
    // `file_too_large` thus ends with 20010. An `override code = …` field here couldn't do this,
    // as it would give all instances the same number.
    this.code = detail.code
  }

  /**
   * Turns `file_too_large: [20010, 'The file size…']` into `{ name: 'file_too_large', code: 20010,
   * i18nKey: 'The file size…' }`. It runs once, while the class is being defined, so `TABLE` must
   * stand above the class. The cast is needed because `Object.fromEntries` forgets the literal
   * keys. `Readonly` holds for the type checker only; nothing is frozen at run time.
   */
  static readonly codeNameMap = Object.fromEntries(
    Object.entries(TABLE).map(([name, [code, i18nKey]]) => [name, { name, code, i18nKey }]),
  ) as Readonly<Record<HostedServiceErrorName, HostedServiceErrorDetail>>

  /** Null for a name that the table doesn't know: the caller then raises an error of its own. */
  static fromCodeName(message: string, codeName: string | undefined, requestId?: string): ParlaneAIAPIError | null {
    // Undefined and the empty string leave at the first test, which also narrows the type for the
    // second. Names are compared exactly, so `File_Too_Large` gives null as well.
    if (!codeName || !isHostedServiceErrorName(codeName)) return null
    return new ParlaneAIAPIError(message, ParlaneAIAPIError.codeNameMap[codeName], requestId)
  }

  /**
   * The way back from a number to its text. Codes that belong to an error class, such as 10001 of
   * `ApiError`, are not in the table and give null. The map it reads is declared below the class:
   * that works because the body runs only when called, but a call made while this module is still
   * loading, before the map exists, would throw.
   */
  static getDetail(code: number | undefined): HostedServiceErrorDetail | null {
    // The map's key type admits undefined, so a missing code needs no test of its own: it finds
    // nothing, as 0 does, and `??` makes that null.
    return DETAILS_BY_CODE.get(code) ?? null
  }
}

/**
 * A true answer also lets the compiler accept the string as a key of `codeNameMap`. `fromCodeName`
 * and `normalizeKnowledgeBaseFileError` both ask here before they index the map with text from
 * outside.
 */
export function isHostedServiceErrorName(name: string): name is HostedServiceErrorName {
  // Own keys only. With `in`, `toString` would count as a name, and `codeNameMap.toString` would
  // then give an inherited function where a detail is expected.
  return Object.hasOwn(TABLE, name)
}

/**
 * Built from the static map, so it must come after the class. It holds the same objects, not
 * copies. If two rows had one code, the later would replace the earlier without an error.
 */
const DETAILS_BY_CODE = new Map<number | undefined, HostedServiceErrorDetail>(
  Object.values(ParlaneAIAPIError.codeNameMap).map(detail => [detail.code, detail]),
)

/** Two texts of the sign-in by e-mail, laid over the translation table of their language. */
export const authErrorOverrides = {
  en: {
    'The verification code you entered is incorrect or has expired. Please request a new code and try again.':
      'The verification code you entered is incorrect or has expired. Please request a new code and try again.',
    'Unable to verify the code right now. Please try again.': 'Unable to verify the code right now. Please try again.',
  },
  'zh-Hans': {
    'The verification code you entered is incorrect or has expired. Please request a new code and try again.':
      '您输入的验证码不正确或已过期。请重新获取验证码后再试。',
    'Unable to verify the code right now. Please try again.': '当前无法验证验证码，请稍后重试。',
  },
  'zh-Hant': {
    'The verification code you entered is incorrect or has expired. Please request a new code and try again.':
      '您輸入的驗證碼不正確或已過期。請重新取得驗證碼後再試。',
    'Unable to verify the code right now. Please try again.': '目前無法驗證驗證碼，請稍後再試。',
  },
}
