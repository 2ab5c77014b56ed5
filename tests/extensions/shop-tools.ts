/** An extension that has one of everything. */
export const shopTools = {
  'start.html': `<script>
    velsor.panels.create('Shop', '', 'panel.html', panel => {
      let say = () => {};
      const early = [];
      panel.onShown.addListener(view => {
        say = view.say;
        early.splice(0).forEach(say);
      });

      const button = panel.createStatusBarButton('bag.svg', 'Count requests');
      button.onClicked.addListener(() => velsor.network.getHAR(({ entries }) => {
        say(entries.length + ' requests');
        button.update(null, 'Counted', true);
      }));
      panel.onSearch.addListener((action, query) => say(action + ' ' + (query ?? '')));

      velsor.panels.setOpenResourceHandler((resource, line) => {
        early.push('open ' + resource.url.split('/').pop() + ' ' + resource.type + ' ' + line);
        panel.show();
      });
    });

    velsor.panels.elements.createSidebarPane('Shop', pane => {
      let selections = 0;
      const show = () => pane.setObject({ selections: ++selections, shop: { open: true } }, 'Selected');
      velsor.panels.elements.onSelectionChanged.addListener(show);
      // What is selected already is no change.
      show();
    });
    velsor.panels.sources.createSidebarPane('Shop', pane => pane.setPage('pane.html'));

    velsor.audits.addCategory('Shop rules').onAuditStarted.addListener(run => {
      velsor.inspectedWindow.getResources(resources => {
        const { url } = resources.find(resource => resource.type === 'stylesheet');
        const details = run.createResult('Look at these:');
        details.expanded = true;
        details.addChild('A link: ', run.createResourceLink(url, 2));
        details.addChild(run.createObject('location', 'Address'));
        details.addChild(run.createNode('document.body'));
        run.addResult('Show the prices', 'Every product needs one.', run.Severity.Warning, details);
        run.done();
      });
    });
  </script>`,
  'panel.html': `<body style="font: 13px system-ui"><input placeholder="Note"><ol></ol><script>
    function say(text) {
      document.querySelector('ol').appendChild(document.createElement('li')).textContent = text;
    }
  </script>`,
  'pane.html': '<body style="font: 13px system-ui">A page of the shop',
  'bag.svg': `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16" fill="none" stroke="#555">
    <path d="M3 5h10l1 9H2zM6 7V4a2 2 0 0 1 4 0v3"/></svg>`,
};
