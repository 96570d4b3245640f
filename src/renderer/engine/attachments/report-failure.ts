/*
 * Turns a failed preprocessing of an attachment into a crash report that carries coarse tags
 * instead of the user's own data. Failures with an expected code end at once. For the rest, the
 * error is rebuilt from its code and stack frames, while name, type and size pass through helpers
 * that answer with a short word or a bucket. The browser's storage estimate is awaited only when
 * the quota was exceeded, so other reports go out without that wait.
 */
import {
  EXPECTED_FILE_PREPROCESS_ERROR_CODES,
  FILE_STORAGE_QUOTA_EXCEEDED_ERROR,
  type FilePreprocessFailure,
} from '../../../shared/errors/file-preprocess-errors'
import { getUnsupportedFileType, isSupportedFile, mayBeDropped } from '../../../shared/files/file-kinds'
import { reportError } from '../../platform/crash-reports/report-error'
import { platform } from '../../platform/desktop/platform'

/** Tells of a failure without the file's name or path, and without the words of an error, which may hold them. */
export async function reportFilePreprocessFailure(
  file: File,
  failure: FilePreprocessFailure,
  extraTags: Readonly<Record<string, string>> = {},
): Promise<void> {
  const { code, stage, originalError } = failure
  if (EXPECTED_FILE_PREPROCESS_ERROR_CODES.has(code)) return
  reportError(createSafeReportedError(originalError ?? failure, code), {
    domain: 'file-attachment',
    operation: 'preprocess-file',
    priority: 'high',
    tags: {
      error_type: getSafeErrorType(originalError ?? failure),
      file_extension: getSafeFileExtension(file.name),
      file_size_bucket: getFileSizeBucket(file.size),
      platform_type: platform.type,
      preprocess_stage: stage,
      user_error_code: code,
      ...(code === FILE_STORAGE_QUOTA_EXCEEDED_ERROR && (await getStorageEstimateTags())),
      ...extraTags,
    },
  })
}

/** Only of a kind of file: a letter to "Dr.Smith" has none. */
export function getSafeFileExtension(name: string): string {
  if (!isSupportedFile(name) && !getUnsupportedFileType(name) && !mayBeDropped({ name, type: '' })) return 'none'
  // "Notes.PDF" gives "pdf"; an ending longer than 12 characters gives "none".
  return /\.([a-z\d]{1,12})$/i.exec(name)?.[1]?.toLowerCase() ?? 'none'
}

export function getSafeErrorType(error: unknown): string {
  const type = error instanceof Error ? error.name : typeof error
  // An error's name can be set to any text, so one with spaces, dots or slashes becomes "unknown".
  // A thrown string gives "string".
  return /^[a-z][a-z\d]{0,39}$/i.test(type) ? type : 'unknown'
}

/** Keeps of the stack only where the error came from. */
export function createSafeReportedError(error: unknown, code: string): Error {
  const reported = new Error(code)
  if (error instanceof Error && error.stack) {
    // Lines of the message stand before the frames and don't begin with "at", so they fall away.
    // Without a stack, the new error keeps its own.
    const frames = error.stack.split('\n').filter(line => /^\s+at /.test(line))
    reported.stack = [`Error: ${code}`, ...frames].join('\n')
  }
  return reported
}

const KB = 1024
const MB = 1024 * KB
const GB = 1024 * MB

/** The first one that a size lies below. */
type Buckets = readonly (readonly [limit: number, name: string])[]

const FILE_SIZES: Buckets = [
  [100 * KB, 'under_100_kb'],
  [MB, '100_kb_to_1_mb'],
  [10 * MB, '1_mb_to_10_mb'],
  [50 * MB, '10_mb_to_50_mb'],
  [Number.POSITIVE_INFINITY, 'over_50_mb'],
]
const STORAGE_SIZES: Buckets = [
  [100 * MB, 'under_100_mb'],
  [GB, '100_mb_to_1_gb'],
  [10 * GB, '1_gb_to_10_gb'],
  [Number.POSITIVE_INFINITY, 'over_10_gb'],
]

/**
 * Limits are exclusive: 102,400 bytes is already "100_kb_to_1_mb". NaN lies below no limit, not
 * even infinity, and ends as "unknown".
 */
const findBucket = (buckets: Buckets, size: number) => buckets.find(([limit]) => size < limit)?.[1] ?? 'unknown'

export const getFileSizeBucket = (size: number) => findBucket(FILE_SIZES, size)
export const getStorageEstimateBucket = (size = Number.NaN) => findBucket(STORAGE_SIZES, size)

async function getStorageEstimateTags(): Promise<Record<string, string>> {
  // A refused estimate only costs these tags; the report itself still goes out.
  const estimate = await navigator.storage.estimate().catch(() => null)
  if (!estimate) return {}
  const { quota, usage } = estimate
  return {
    storage_quota_bucket: getStorageEstimateBucket(quota),
    storage_usage_bucket: getStorageEstimateBucket(usage),
    storage_usage_ratio: quota ? String(Math.min(100, Math.round(((usage ?? 0) / quota) * 100))) : 'unknown',
  }
}
