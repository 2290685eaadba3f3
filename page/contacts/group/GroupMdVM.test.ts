import { afterEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { Channel } from '@/imClient/records';
import { GroupMdVM } from './GroupMdVM';

afterEach(() => resetApp());

it.each([
  ['fails', 'Be kind'],
  ['works', 'Be brief'],
])('a text whose save %s after its editor has closed', async (outcome, shownNext) => {
  signInApp({ uid: 'ann', token: 't' });
  new DataSourceModule().init();
  const source = ZERuv.dataSource.channelDataSource;
  vi.spyOn(source, 'getGroupMd').mockResolvedValue({ content: 'Be brief', version: 1 });
  let answer = () => {};
  const saved = new Promise<{ content: string; version: number }>((resolve, reject) => {
    answer = () => (outcome === 'works' ? resolve({ content: 'Be kind', version: 2 }) : reject(new Error('offline')));
  });
  vi.spyOn(source, 'updateGroupMd').mockReturnValue(saved);
  const open = async () => {
    const vm = new GroupMdVM(new Channel('launch', 2));
    await vm.load();
    return vm;
  };

  const first = await open();
  first.setContent('Be kind');
  const saving = first.save();
  first.didUnMount();
  answer();
  await saving;
  expect((await open()).content).toBe(shownNext);
});
