// A menu that hosts the bot directory and the forwarding of a prompt. The journeys build it into a page of their own.
import { Bot } from 'lucide-react';
import { useState } from 'react';
import { BotStore } from '@/contacts/bots/BotStore';
import { PromptForwardModal } from '@/contacts/bots/PromptForwardModal';
import type { AppModule } from '@/framework/app/appModule';
import { ZERuv } from '@/framework/app/ZERuv';
import { Menus } from '@/framework/navigation/menus';

export const testBots: AppModule = {
  id: () => 'TestBots',
  init() {
    ZERuv.route.register('/bots', () => <Page />);
    ZERuv.menus.register('bots', () => new Menus('bots', '/bots', 'Bots', <Bot />, <Bot />), 4005);
  },
};

function Page() {
  const [visible, setVisible] = useState(false);
  return (
    <section aria-label="Bots" style={{ display: 'grid', gridTemplateRows: 'auto minmax(0, 1fr)', height: '100%' }}>
      <button type="button" onClick={() => setVisible(true)}>
        Install
      </button>
      <BotStore />
      <PromptForwardModal visible={visible} prompt="Install the tide table." onClose={() => setVisible(false)} />
    </section>
  );
}
