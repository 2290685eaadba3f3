/*
 * Shows selection, confirmation, resizing and a long list with working state, in the language that
 * useSay picks. ListExamples keeps one selected value for both the tabs and the select, so a
 * choice in either one moves the other. Resizable holds its own width, so a drag renders that box
 * again and not all the samples. Nothing is loaded or saved: confirming and retrying only raise a
 * toast.
 */
import { useState } from 'react';
import { Badge } from '../controls/Badge';
import { Chip } from '../controls/Chip';
import { ConfirmPopover } from '../controls/ConfirmPopover';
import { CutText } from '../controls/CutText';
import { LongList } from '../controls/LongList';
import { Select } from '../controls/Select';
import { Skeleton } from '../controls/Skeleton';
import { Splitter } from '../controls/Splitter';
import { Tabs } from '../controls/Tabs';
import { toast } from '../controls/toast';
import { VZButton } from '../controls/VZButton';
import { LoadFailure } from '../late/LoadFailure';
import { Line, Sample, useSay } from './Sample';

/**
 * The numbers are both the rows' content and, through String, their keys, so they have to stay
 * unique. Made outside the component, the array stays the same one at each render.
 */
const ROWS = Array.from({ length: 10_000 }, (_, index) => index + 1);
const WIDTH = { min: 80, max: 240, first: 160 };

export function ListExamples() {
  const say = useSay();
  const [tab, setTab] = useState('members');
  const [liked, setLiked] = useState(true);
  // Built at each render because the labels follow the language. The values don't, so the stored
  // tab outlasts a change of language.
  const choices = [
    { value: 'members', label: say('成员', 'Members'), badge: <Badge count={3} /> },
    { value: 'files', label: say('文件', 'Files') },
  ];

  // Rows whose number divides by 3 have 12 px of padding above and below, the others 4. They
  // differ by 16 px, so one rowHeight can't fit both.
  return (
    <>
      <Sample title={say('标签页与选择', 'Tabs and choices')}>
        <Tabs ariaLabel={say('内容', 'Content')} tabs={choices} value={tab} onSelect={setTab} />
        <Select aria-label={say('内容', 'Content')} options={choices} value={tab} onChange={setTab} />
        <Line>
          <Chip pressed={liked} onClick={() => setLiked(!liked)}>
            👍 {liked ? 4 : 3}
          </Chip>
          <ConfirmPopover
            title={say('清空草稿？', 'Clear the draft?')}
            onConfirm={() => toast.info(say('已清空', 'Cleared'))}
          >
            {(trigger) => <VZButton {...trigger}>{say('清空', 'Clear')}</VZButton>}
          </ConfirmPopover>
        </Line>
        <Resizable />
      </Sample>
      <Sample title={say('长列表与等待', 'Long lists and waiting')}>
        <LongList items={ROWS} rowHeight={32} measure keyOf={String} style={{ flex: 'none', height: 160 }}>
          {(row) => <p style={{ paddingBlock: row % 3 ? 4 : 12 }}>{say(`第 ${row} 行`, `Row ${row}`)}</p>}
        </LongList>
        <Skeleton label={say('加载中', 'Loading')} rows={2} />
        <LoadFailure failures={1} onRetry={() => toast.info(say('正在重试', 'Trying again'))} />
      </Sample>
    </>
  );
}

function Resizable() {
  const say = useSay();
  const [width, setWidth] = useState(WIDTH.first);
  const [dragging, setDragging] = useState(false);
  // Drags and nudges both pass through these limits: 160 and a step of 100 make 260, which is cut
  // to 240.
  const resize = (to: number) => setWidth(Math.min(Math.max(to, WIDTH.min), WIDTH.max));

  return (
    <div className="vz-examples__resizable" style={{ width }}>
      <CutText>
        {say('拖动右边缘，就能看到这句话的更多部分。', 'Drag the right edge to see more of this sentence.')}
      </CutText>
      <Splitter
        className="vz-examples__splitter"
        label={say('调整宽度', 'Resize')}
        width={width}
        min={WIDTH.min}
        max={WIDTH.max}
        active={dragging}
        onDragStart={() => setDragging(true)}
        onDrag={(deltaX) => resize(width + deltaX)}
        onDragEnd={() => setDragging(false)}
        onNudge={(deltaX) => resize(width + deltaX)}
        onReset={() => setWidth(WIDTH.first)}
      />
    </div>
  );
}
