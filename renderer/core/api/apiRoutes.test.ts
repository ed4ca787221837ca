// @vitest-environment node
import { describe, expect, it, vi } from 'vitest';
import { z } from 'zod';
import type { ApiClient } from './apiClient';
import { billingRequests, creditHistoryPath, projectRequests } from './apiRoutes';
import { requestTimeoutFor } from './http';
import { sendApiRequest } from './requests';

it('builds queries in their order and leaves out what is missing', () => {
  expect([
    billingRequests.paymentOrders('2026-01-01', '', 5, 100).path,
    billingRequests.paymentOrders('', '', null, null).path,
    projectRequests.history(3, { category: '', pluginId: 8, cursor: 'a b' }).path,
    projectRequests.list().path,
    creditHistoryPath('2026-01-01', '2026-02-01', 20),
  ]).toEqual([
    '/billing/payment-orders?cursor=5&limit=100&startDate=2026-01-01',
    '/billing/payment-orders?',
    '/ai-workspace/projects/3/history?pluginId=8&cursor=a+b&limit=20&sort_order=desc',
    '/ai-workspace/projects',
    '/credits/history?startDate=2026-01-01&endDate=2026-02-01&limit=20',
  ]);
});

describe('sendApiRequest', () => {
  it('validates null for a deletion', async () => {
    const api = { delete: vi.fn(async () => {}) } as unknown as ApiClient;
    await expect(sendApiRequest(api, projectRequests.delete(9), z.null())).resolves.toBeNull();
    await expect(sendApiRequest(api, projectRequests.delete(9), z.object({}))).rejects.toThrow();
    expect(api.delete).toHaveBeenCalledWith('/ai-workspace/projects/9', undefined);
  });
});

it.each([
  ['/plugins/3d/generate', false, 600_000],
  ['/agent/runs/5?x=1', true, 600_000],
  ['/plugins/generated?next=/runs', false, 60_000],
  ['/members/profile-image', true, 300_000],
])('gives %s its time', (path, multipart, timeout) => {
  expect(requestTimeoutFor(path, multipart)).toBe(timeout);
});
