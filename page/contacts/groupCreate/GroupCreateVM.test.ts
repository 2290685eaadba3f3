// @vitest-environment node
import { afterEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { APIClient } from '@/framework/rest/apiClient';
import { HttpError } from '@/framework/rest/http';
import { ApiFailure } from '@/framework/rest/normalizeApiError';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { ChannelDataSource } from '@/im/sources/channelDataSource';
import { CommonDataSource } from '@/im/sources/commonDataSource';
import { GroupCreateVM } from './GroupCreateVM';

// The sign-in and the data sources are shared by the whole app, so what one case sets up would
// otherwise reach the next.
afterEach(() => resetApp());

it('closes with its space, but not when that space is announced again', () => {
  signInApp({ uid: 'ann', token: 't', spaceId: 'acme' });
  // Mounting also starts a load; nobody needs to be in its answer, as only the closing matters
  // here.
  vi.spyOn(APIClient.shared, 'get').mockResolvedValue([]);
  const onClose = vi.fn();
  const vm = new GroupCreateVM({ action: 'createGroup', onClose });
  // The view model subscribes to the space when it mounts, so this has to come before the events.
  vm.didMount();
  ZERuv.mittBus.emit('space-changed', { space_id: 'acme', name: 'Acme' });
  expect(onClose).not.toHaveBeenCalled();

  ZERuv.shared.currentSpaceId = 'blue';
  ZERuv.mittBus.emit('space-changed', { space_id: 'blue', name: 'Blue Lab' });
  expect(onClose).toHaveBeenCalledOnce();
  vm.didUnMount();
});

it('takes up a kept choice without those who can’t be chosen any more', async () => {
  signInApp({ uid: 'ann', token: 't', spaceId: 'acme' });
  const people = [{ uid: 'bo', name: 'Bo', real_name: 'Rex Berg', realname_verified: 1 }];
  vi.spyOn(APIClient.shared, 'get').mockResolvedValue(people);
  ZERuv.dataSource.commonDataSource = new CommonDataSource();
  const vm = new GroupCreateVM({ action: 'createGroup', onClose: vi.fn() });
  vm.didMount();
  const selected = ['bo', 'gone'].map((uid) => ({ uid, name: uid, robot: false, searchText: uid }));
  // The kept choice is put back while the load is still under way. Its answer then lists only
  // 'bo', which is what removes 'gone'.
  vm.takeUp({ ...vm.fields, selected });
  await vi.waitFor(() => expect(vm.status).toBe('ready'));
  expect([...vm.selected.keys()]).toEqual(['bo']);
  // The keyword is trimmed to 'bo', and it finds the person although the name shown is 'Rex Berg'.
  vm.setKeyword('bo ');
  expect(vm.candidates).toMatchObject([{ name: 'Rex Berg' }]);
  vm.didUnMount();
});

// Both rows get the same rejected request; only navigator.onLine differs. Somebody online may have
// reached the service, so a blind retry could make a second group.
it.each([
  ['online', 'It may have been created already. Look for it first.'],
  ['offline', 'Network error. Please check your network and retry.'],
])('says what a lost answer means to somebody who was %s', async (line, reason) => {
  vi.stubGlobal('navigator', { onLine: line === 'online' });
  signInApp({ uid: 'ann', token: 't', spaceId: 'acme' });
  const failure = new ApiFailure(new HttpError('Network Error', { code: 'ERR_NETWORK' }));
  ZERuv.dataSource.channelDataSource = new ChannelDataSource();
  vi.spyOn(APIClient.shared, 'post').mockRejectedValue(failure);
  const told = noteToldFailures();
  const vm = new GroupCreateVM({ action: 'createGroup', onClose: vi.fn() });
  vm.setGroupName('Crew');
  // A name and one member get past the checks in submit(), which would otherwise complain before
  // anything is sent.
  vm.toggleMember({ uid: 'bo', name: 'Bo', robot: false, searchText: 'bo' });
  await vm.submit();
  // With isSubmitting back at false the form can be changed and sent again.
  expect([told, vm.isSubmitting]).toEqual([[reason], false]);
});
