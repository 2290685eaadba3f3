/*
 * Maps listing, creating, updating and removing secrets onto REST calls under one path; only the
 * list answer is reshaped, by normalizeList, before a caller gets it.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { apiPath } from '@/framework/rest/apiPath';
import { normalizeList, type SecretFields } from './secretRules';

export const SecretsService = {
  list: () => ZERuv.apiClient.get('manager/secrets').then(normalizeList),
  create: (fields: SecretFields) => ZERuv.apiClient.post('manager/secrets', fields),
  update: (id: string, patch: Partial<SecretFields>) => ZERuv.apiClient.put(apiPath`manager/secrets/${id}`, patch),
  remove: (id: string) => ZERuv.apiClient.delete(apiPath`manager/secrets/${id}`),
};
