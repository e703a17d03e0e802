import type { UploadPath } from '../calls';

/** Where and how the files of a record are uploaded. */
export interface UploadRequest {
  requestUrl: UploadPath;
  requestPayload: Record<string, unknown>;
  /** Name of the files' form fields, without their index. */
  filesAttachedAlias: string;
  parseFilesSeparately: boolean;
  filesAsDataUrl?: boolean;
  acceptTypes?: string;
}

const lineUpload = {
  requestUrl: '/estimates/services/upload' as const,
  requestPayload: { lead_id: null, estimate_service_id: null, client_id: null, estimate_id: null },
  filesAttachedAlias: 'files',
  parseFilesSeparately: true,
  filesAsDataUrl: false,
};

const upload = (requestUrl: UploadPath, ...ids: string[]): UploadRequest => ({
  requestUrl,
  requestPayload: Object.fromEntries(ids.map((id) => [id, null])),
  filesAttachedAlias: 'files',
  parseFilesSeparately: true,
});

/** Paths that several files of the offline work name. A new call needs no entry here: its row is in `calls.ts`. */
export const SyncEndpoints = {
  clients: {
    create: '/clients/create',
    update: '/clients/update',
    singleUploadUrl: '/clients/create',
  },
  contacts: { create: '/contacts/create' },
  estimates: {
    save: '/estimates/save',
    setEstimateDraft: '/estimates/setEstimateDraft',
    setEstimateService: '/estimates/setEstimateDraftService',
    /** Path that takes the lines that a crew adds. */
    addWork: '/estimatesservices/add_additional_services',
  },
  workorders: { save: '/workorder/create_force' },
  invoices: { save: '/invoices/create_force' },
  jobs: { ride: '/jobs/ride', start: '/jobs/start', stop: '/jobs/stop' },
  lead: {
    create: '/leads/create_lead',
    update: '/leads/update_lead',
    singleUploadUrl: '/leads/create_lead',
  },
  schedule: { copyTeam: '/schedule/copy_team', book: '/schedule/event/create' },
  /** Not used by the app's screens, and no call of the server: a job's summary goes to `/jobs/stop_summary/:job`. */
  stop: { stopSummary: '/stop/stop_summary' },
  tasks: { create: '/tasks/create/task' },
  tracker: { timer: '/tracker/timer' },

  /** Paths for `getStoredRequestsByURL` only. What waits in the queue is decided in `calls.ts`. */
  allowedUrls: [
    '/clients/update',
    '/clients/create',
    '/estimates/save',
    '/estimates/setEstimateDraft',
    '/estimates/setEstimateDraftService',
    '/jobs/ride',
    '/jobs/start',
    '/jobs/stop',
    '/leads/create_lead',
    '/leads/update_lead',
    '/stop/stop_summary',
    '/tasks/create/task',
    '/tasks/create_task',
    '/tracker/timer',
  ],

  /** Templates of upload requests. Their ids are filled in once the server has given them. */
  uploadRequests: {
    createService: {
      ...lineUpload,
      acceptTypes:
        'application/msword,.docx,text/plain,video/mp4,.mov,audio/mp3,.mp3,application/pdf,image/jpeg,image/jpg,image/png',
    },
    estimate: upload('/estimates/upload', 'lead_id', 'client_id', 'estimate_id'),
    invoice: upload('/estimates/upload', 'estimate_id', 'invoice_id'),
    lead: upload('/leads/upload', 'client_id', 'Lead_id'),
    service: lineUpload,
    workorder: upload('/estimates/upload', 'estimate_id'),
  },
} as const;

/** Copy of the template of an upload request, for the caller to fill. */
export function getUploadRequest(name: string): UploadRequest | undefined {
  const templates: Record<string, UploadRequest> = SyncEndpoints.uploadRequests;
  return Object.hasOwn(templates, name) ? structuredClone(templates[name]) : undefined;
}

// Part of this file's interface, not used by the app's screens.

/** The paths of a kind of record: "client", "lead", "estimate" … */
export function getBaseUrl(kind: string): Record<string, string> | undefined {
  const group = kind === 'lead' ? kind : `${kind}s`;
  const { allowedUrls: _, uploadRequests: __, ...groups } = SyncEndpoints;
  return Object.hasOwn(groups, group) ? groups[group as keyof typeof groups] : undefined;
}
