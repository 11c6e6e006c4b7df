// print_on_phone.js ADDRESS: says what a phone that steers the booth shows, and to which album it leads, as often as that
// changes.
const phones = require('../../../../testing/phones/phones.js');

phones.run(phones.onPhone('old', {isWeChat: true}, async ({page}) => {
    page.on('console', line => console.log(line.text()));
    await page.goto(process.argv[2]);
    await page.evaluate(() => {
        let last = document.title; // until the booth has said something
        const look = () => {
            const album = document.querySelector('.album');
            const shown = document.querySelector('h1').innerText + (album.hidden ? '' : ' ' + album.href);
            if (shown !== last) console.log(last = shown);
        };
        new MutationObserver(look).observe(document.body, {subtree: true, childList: true, attributes: true});
        look();
    });
    await new Promise(resolve => process.stdin.once('end', resolve).resume());
}));
