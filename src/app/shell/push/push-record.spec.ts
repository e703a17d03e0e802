import type { Role } from '../../signin/user.service';
import { getQuorvDataNotification, isAskedInForeground, pushTarget } from './push-record';

const project = '/estimator/client/project';

afterEach(() => vi.restoreAllMocks());

it.each<[action: unknown, params: unknown, path: string | undefined, asks: boolean]>([
  ['chat/MESSAGE', { from: 4 }, '/chat/4', false],
  ['Chat/message', {}, undefined, false],
  ['Estimate/profile', { lead_id: '12' }, `${project}/estimate/12`, true],
  ['Estimate/profile', null, undefined, true],
  ['Estimate/profile', { lead_id: { outlets: { primary: 'x' } } }, undefined, true],
  ['Estimate/profile', { lead_id: '..' }, undefined, true],
  ['Agenda/est', { task_id: 9 }, '/estimator/task/9', true],
  ['Agenda/est', { task_id: 0 }, '/estimator/agenda', true],
  ['Agenda/est', undefined, '/estimator/agenda', true],
  ['Email/fail', { mail: null }, undefined, true],
  ['Lead/map', { lead_id: 12 }, undefined, false],
  ['Web/site', { url: 'https://example.com' }, undefined, false],
  [7, { from: 4 }, undefined, false],
])('%s with %j leads to %s', (action, params, path, asks) => {
  expect(pushTarget({ action, params }, 'estimator').path?.join('/')).toBe(path);
  expect(isAskedInForeground({ action })).toBe(asks);
});

it.each<[type: string, mail: object, role: Role, path?: string, jobId?: string]>([
  ['client', { clientId: 3, leadId: 12 }, 'estimator', '/estimator/client/profile/3'],
  ['client', { leadId: 12 }, 'estimator'],
  ['estimate', { clientId: 3, leadId: 12 }, 'estimator', `${project}/estimate/12`],
  ['estimate', { leadId: null }, 'estimator'],
  ['invoice', { leadId: 12, invoiceId: 40 }, 'estimator', `${project}/invoice/12/40`],
  ['invoice', { leadId: 12 }, 'estimator', `${project}/invoice/12`],
  ['invoice', { invoiceId: 40 }, 'estimator'],
  ['task', { taskId: 9, entityId: 8 }, 'estimator', '/estimator/task/9'],
  ['task', { taskId: '', entityId: 8 }, 'estimator', '/estimator/task/8'],
  ['task', { taskId: 9 }, 'fieldworker'],
  [
    'job',
    { leaderId: 4, jobId: 5, jobDate: '2026-05-04' },
    '',
    '/fieldworker/job/5/2026-05-04',
    '5',
  ],
  ['job', { leaderId: 4, jobId: 5 }, 'fieldworker', undefined, '5'],
  ['job', { jobId: 5, jobDate: '2026-05-04' }, 'fieldworker'],
  ['workorder', { teamId: 2, date: '2026-05-04', workorderId: 30 }, 'estimator'],
  ['payment', { clientId: 3, leadId: 12 }, 'estimator'],
])('a failed e-mail of a %s with %j for "%s"', (entityType, mail, role, path, jobId) => {
  const record = { action: 'Email/fail', params: { mail: { entityType, ...mail } } };
  const target = pushTarget(record, role);
  expect([target.path?.join('/'), target.jobId]).toEqual([path, jobId]);
});

it.each([undefined, 5, '{"action"', 'null', '["action"]', '{"params":{}}'])(
  '%j is no record',
  (quorvin_data) => {
    vi.spyOn(console, 'error').mockReturnValue();
    expect(getQuorvDataNotification({ data: { quorvin_data } })).toBeNull();
  },
);
